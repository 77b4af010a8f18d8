/* The screen as its user has it before him: what he reads there, and what his thumb does. */

/** With ordinary blanks, and without the marks around names. */
export const readable = (text: string | null | undefined): string =>
  (text ?? '').replace(/[\u00a0\u202f]/g, ' ').replace(/[\u2060\u2066-\u2069\u200e]/g, '');

const all = <E extends Element>(selector: string, within: ParentNode = document) => [
  ...within.querySelectorAll<E>(selector),
];
const textOf = (element: Element | null | undefined) => readable(element?.textContent);

export const screen = {
  text: () => textOf(document.body),
  hasPage: () => all('main').length > 0,
  hasSheet: () => all('.sheet').length > 0,
  /** The messages of the page and its sheet, each with its title. */
  notes: () => all('.note').map(textOf),
  /** What the sheet says of the last press. */
  alert: () => textOf(all('.sheet__alert').at(-1)),

  /** The last button of this name that can be pressed. */
  button: (name: string): HTMLButtonElement | undefined =>
    all<HTMLButtonElement>('button:not(:disabled)').findLast(
      (button) => textOf(button).startsWith(name) || button.getAttribute('aria-label') === name,
    ),
  /** What the open sheet is for, or what helps there. */
  mainButton: () => all<HTMLButtonElement>('.sheet__footer .button--main').at(-1),

  /** Fills a field in. False when it is not there, or closed. */
  type(label: string, value: string): boolean {
    const field = all('.sheet .field').findLast((frame) =>
      textOf(frame.querySelector('.field__label')).includes(label),
    );
    const input = field?.querySelector<HTMLInputElement>('input:not(:disabled)');
    if (!input) return false;
    if (readable(input.value).replaceAll(' ', '') === value) return true;
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(input, value);
    input.dispatchEvent(new Event('input', { bubbles: true }));
    return true;
  },
};
