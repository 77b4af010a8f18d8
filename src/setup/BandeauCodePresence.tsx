/** Shown above every page while the server computer waits for an administrator's presence code. */
export function BandeauCodePresence(_: { actif: boolean }) {
  return null;
}
