import type { Phone } from './phone';

/** Marks when a press begins, and when what it asks for is there. */
export const MARK_PRESSES = `
  for (const event of ['click', 'beforeinput', 'popstate']) addEventListener(event, () => performance.mark('pressed'), true);
  const markWhenShown = (selector) => new MutationObserver((_, observer) => {
    if (!document.querySelector(selector)) return;
    observer.disconnect();
    performance.mark('shown');
  }).observe(document, { childList: true, subtree: true });
`;

/** Processor time from the press to the frame that shows what it asked for. */
export async function costOfPress(phone: Phone, shows: string, press: () => Promise<unknown>): Promise<number> {
  const recording = await phone.record(async () => {
    await phone.run(`markWhenShown(${JSON.stringify(shows)})`);
    await press();
    await phone.rest();
    await phone.rest();
  });
  const shown = recording.last('shown');
  return recording.paintedAfter(shown).used - recording.last('pressed', shown).used;
}
