/** The outcome of what the user asked for, as its box shows it. */
export interface Result {
  ok: boolean;
  msg: string;
}

/** So that a success is seen before something else takes its place. */
export const SUCCESS_VISIBLE_MS = 600;
