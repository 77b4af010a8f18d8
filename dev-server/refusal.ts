/** An answer of status 400 or more, with the text that the phone reads. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    readonly error: string,
    readonly extra: Record<string, unknown> = {},
  ) {
    super(error);
  }
}

/** Ends a call: nothing that it changed remains. */
export function refuse(status: number, error: string, extra?: Record<string, unknown>): never {
  throw new Refusal(status, error, extra);
}
