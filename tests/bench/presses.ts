import type { Phone } from './phone';

/** Marks when a press begins, and when what it asks for is there. */
export const MARK_PRESSES = `
  for (const event of ['click', 'beforeinput', 'popstate']) addEventListener(event, () => performance.mark('pressed'), true);
  const markWhenShown = (selector) => new MutationObserver((_, observer) => {
    if (!document.querySelector(selector)) return;
    observer.disconnect();
    performance.mark('shown');
  }).observe(document, { childList: true, subtree: true });
  const markWhenChanged = (selector) => new MutationObserver((_, observer) => {
    observer.disconnect();
    performance.mark('shown');
  }).observe(document.querySelector(selector), { childList: true, characterData: true, subtree: true });
  const pause = () => new Promise((next) => setTimeout(next, 50));
  const shown = async (selector) => {
    while (!document.querySelector(selector)) await pause();
  };
  /** What the finger finds no selector for. */
  const button = async (text) => {
    for (;;) {
      const found = [...document.querySelectorAll('button')].find((one) => one.textContent.includes(text) && !one.disabled);
      if (found) return found;
      await pause();
    }
  };
`;

/** Processor time from the press to the frame that shows what it asked for. */
export const costOfPress = (phone: Phone, shows: string, press: () => Promise<unknown>) =>
  costUntil(phone, `markWhenShown(${JSON.stringify(shows)})`, press);

/** The same, where it changes a part of the page that was there before. */
export const costOfChange = (phone: Phone, part: string, press: () => Promise<unknown>) =>
  costUntil(phone, `markWhenChanged(${JSON.stringify(part)})`, press);

async function costUntil(phone: Phone, mark: string, press: () => Promise<unknown>): Promise<number> {
  const recording = await phone.record(async () => {
    await phone.run(mark);
    await press();
    await phone.rest();
    await phone.rest();
  });
  const shown = recording.last('shown');
  return recording.paintedAfter(shown).used - recording.last('pressed', shown).used;
}

const ROUNDS = 11;

/** A letter typed in a search: until this list has changed. */
export async function costOfSearch(phone: Phone, letter: string, list = '.list', field = '[aria-label="Rechercher"]') {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await phone.tap(field);
    await phone.rest();
    times.push(await costOfChange(phone, list, () => phone.type(letter)));
    await phone.tap('[aria-label="Effacer la recherche"]');
    await phone.rest();
  }
  return times;
}

/** A button tapped again and again: until the next frame. */
export async function costOfTaps(phone: Phone, selector: string): Promise<number[]> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const recording = await phone.record(async () => {
      await phone.tap(selector);
      await phone.rest();
    });
    const pressed = recording.last('pressed');
    times.push(recording.paintedAfter(pressed).used - pressed.used);
  }
  return times;
}
