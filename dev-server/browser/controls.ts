import { PHONE_SETTING, phoneSwitches } from './bridges';

const REFRESH_MS = 1_000;
const MOST_ENTRIES = 300;

/** What the next matching call meets, with the value typed beside it. */
const FAULTS: Record<string, (value: string) => [lever: string, options: object]> = {
  'answer lost after the effect': () => ['loseNextAnswer', {}],
  'answer lost in silence': () => ['loseNextAnswer', { by: 'silence' }],
  'answer replaced by 504': () => ['loseNextAnswer', { by: 'timeout' }],
  'request lost before the effect': () => ['loseNextAnswer', { after: false }],
  'refused with this text': (error) => ['refuseNext', { error }],
  'answer late by this many seconds': (s) => ['delayNext', { ms: 1_000 * Number(s) }],
  'effect late by this many seconds': (s) => ['delayNext', { ms: 1_000 * Number(s), before: true }],
};

/** Levers that stay as they are set; the first value of each is the usual one. */
const LASTING: Record<string, unknown[]> = {
  host: ['online', 'left', 'gone', 'slow', 'busy', 'stopped'],
  mute: [false, true],
  refuseJoins: [null, 'room_full', 'relay_full', 'rate_limited', 'protocol', 'replaced', 'shutting_down'],
  gzip: ['asked', 'always', 'never', 'spoiled'],
  otherOrder: [false, true],
  certificate: [0, 1],
  addresses: [['192.168.1.10'], ['192.168.1.99']],
  wifiFailure: [
    null,
    ...['PORT_FERME', 'ERREUR_TLS', 'DELAI', 'ERREUR_INTERNE'].map((code) => ({ code, sent: false })),
    ...['DELAI', 'COUPE', 'TROP_GROS', 'ERREUR_INTERNE'].map((code) => ({ code, sent: true })),
  ],
  gate: [
    null,
    { status: 200, body: {} },
    { status: 403, body: { code: 'LAN_HTTPS_SEUL' } },
    { status: 429, body: { error: 'Trop de demandes' } },
    { status: 500, body: {} },
  ],
  network: [
    { mode: 'server', lanMobileEnabled: true, lanHttpsEtat: 'actif' },
    { mode: 'server', lanMobileEnabled: true, lanHttpsEtat: 'erreur' },
    { mode: 'server', lanMobileEnabled: false, lanHttpsEtat: 'actif' },
    { mode: 'server', lanHttpsEtat: 'actif' },
    { mode: 'standalone', lanMobileEnabled: true, lanHttpsEtat: 'actif' },
  ],
};

/** What some of these names do not say. */
const MEANINGS: Record<string, string> = {
  mute: 'The relay keeps its links open and sends nothing',
  otherOrder: 'Answers through the relay have their members in another order',
  wifiFailure: 'Every call over the Wi-Fi fails with this code; sent: it may have arrived',
  gate: 'What every call over the Wi-Fi is answered, whatever it asks for',
};

/** A button's lever and its values; a text that begins with "?" is asked for. */
const BUTTONS: Record<string, Record<string, [lever: string, ...values: unknown[]]>> = {
  'Links and sign-ins': {
    'Cut the phones’ links': ['levers.endLinks'],
    'Close them: host_offline': ['levers.endLinks', 4004, 'host_offline'],
    'Close them: shutting_down': ['levers.endLinks', 1012, 'shutting_down'],
    'Expire sign-ins; renewal works': ['levers.expireTokens'],
    'End sign-ins': ['levers.endSessions'],
    'Withdraw pairings': ['levers.withdrawPairings'],
    'Disable a user': ['users.setActive', '?User name', false],
    'Enable a user': ['users.setActive', '?User name', true],
  },
  'Other stations': {
    'Take a record': ['areas.locks.take', '?Kind: client, settlement…', '?Id of the record'],
    'Give it back': ['areas.locks.release', '?Kind: client, settlement…', '?Id of the record'],
    'Ask for a presence code': ['areas.presence.ask'],
    'One that ends in 20 s': ['areas.presence.ask', { lifeMs: 20_000 }],
    'One that waits for a password': ['areas.presence.ask', { motDePasseAttendu: true }],
    'Open a series': ['areas.presence.openSeries'],
    'Server’s clock 90 s behind': ['areas.presence.setClockGap', -90_000],
    'Server’s clock right': ['areas.presence.setClockGap', 0],
    'Pay a slip at the office': ['areas.slipPayments.payAtOffice', '?Slip', '?product or packaging', '?Amount'],
    'Sell an article': ['areas.stock.sell', '?Article, bottle or crate: P1', '?Units'],
    'Receive a purchase order': ['areas.purchasing.receiveElsewhere', '?Order: PO5'],
    'Receive an article': ['areas.stock.receive', '?Article, bottle or crate: P1', '?Units'],
    'Count an article': ['areas.counts.countElsewhere', '?Sheet: FI41', '?Article: P1', '?Units'],
    'Forget the stock noted for open counts': ['areas.counts.forgetTokens'],
    'Close an inventory sheet': ['areas.counts.close', '?Sheet: FI41'],
    'Add a breakage line': ['areas.breakage.addAtOffice', '?Sheet: FC12', '?Kind: product', '?Article: P1', '?Units'],
    'Validate a breakage sheet': ['areas.breakage.validate', '?Sheet: FC12'],
    'Pay an employee’s month': ['areas.payroll.payAtOffice', '?Employee: E1', '?Month: 2027-01'],
    'Cancel a salary advance': ['areas.payroll.cancelAdvance', '?Advance'],
    'Delete a payslip': ['areas.payroll.deletePayslip', '?Payslip'],
    'Overdue invoices': ['areas.dashboard.setOverdueInvoices', '?How many'],
  },
};

export async function startControls(): Promise<void> {
  const { levers } = await read('/practice/state');
  const groups = Object.entries(BUTTONS).map(([title, buttons]) =>
    section(
      title,
      ...Object.entries(buttons).map(([text, [lever, ...values]]) => button(text, () => pull(lever, ...values))),
    ),
  );
  document.querySelector('main')!.append(nextCall(), lasting(levers), ...groups, phone(), printed());
  void followLog();
}

function nextCall(): HTMLElement {
  const path = make('input', { placeholder: 'any call', value: '_operations/' });
  const fault = choice(Object.keys(FAULTS));
  const value = make('input', {});
  const calls = choice(['writes', 'all calls']);
  const times = make('input', { type: 'number', min: '1', value: '1' });
  const plan = button('Plan it', () => {
    const [lever, options] = FAULTS[fault.value]!(value.value);
    const target = { path: path.value, writes: calls.value === 'writes', times: Number(times.value) };
    return pull(`levers.${lever}`, { ...target, ...options });
  });
  const fields = [
    field('Path contains', path),
    field('Meets', calls),
    field('Fault', fault),
    field('Value', value),
    field('Times', times),
  ];
  return section(
    'The next call',
    ...fields,
    plan,
    button('Forget all planned', () => pull('levers.forget')),
  );
}

function lasting(levers: Record<string, unknown>): HTMLElement {
  const fields = Object.entries(LASTING).map(([name, values]) => {
    const select = choice(values.map((value) => JSON.stringify(value)));
    select.value = JSON.stringify(levers[name]);
    select.onchange = () => pull(`levers.${name}`, JSON.parse(select.value));
    select.id = name;
    return Object.assign(field(name, select), { title: MEANINGS[name] ?? '' });
  });
  /** The Internet and the Wi-Fi together. */
  const setRoads = (host: string, address: string) => async () => {
    for (const [name, value] of Object.entries({ host, addresses: [address] })) {
      document.querySelector<HTMLSelectElement>(`#${name}`)!.value = JSON.stringify(value);
      await pull(`levers.${name}`, value);
    }
    await pull('levers.endLinks');
  };
  return section(
    'Until changed',
    ...fields,
    button('No link', setRoads('left', '192.168.1.99')),
    button('Link back', setRoads('online', '192.168.1.10')),
  );
}

/** The native part of this browser's phone: the client reads it from the same storage. */
function phone(): HTMLElement {
  const stored = JSON.parse(localStorage.getItem(PHONE_SETTING) ?? '{}');
  const fields = Object.entries(phoneSwitches()).flatMap(([part, switches]) =>
    Object.entries(switches).map(([name, usual]) => {
      const input = make('input', { value: JSON.stringify(stored[part]?.[name] ?? usual) });
      input.onchange = () => {
        stored[part] = { ...stored[part], [name]: JSON.parse(input.value) };
        localStorage.setItem(PHONE_SETTING, JSON.stringify(stored));
      };
      return field(`${part}: ${name}`, input);
    }),
  );
  return section('This browser’s phone', ...fields, button('Put sample receipts on it', putReceipts));
}

/** Receipts taken offline live on the phone alone. The client finds them when it is loaded anew. */
async function putReceipts(): Promise<void> {
  const key = 'zuvi.mobile.offlinePayments';
  localStorage.setItem(key, JSON.stringify(await read('/practice/receipts')));
  // Newer than the phone's lasting copy, which would take their place.
  localStorage.setItem(`${key}.seq`, String((Number(localStorage.getItem(`${key}.seq`)) || 0) + 1));
  document.querySelector('[role=status]')!.textContent = 'Load the client anew to see the receipts.';
}

function printed(): HTMLElement {
  const list = make('div', {});
  const refresh = button('Look for prints', async () => {
    const { prints } = await read('/practice/state');
    const links = (prints as string[]).map((textContent, index) =>
      make('a', { textContent, href: `/practice/prints/${index}`, target: '_blank', style: 'display: block' }),
    );
    list.replaceChildren(...links);
  });
  return section('Printed documents', refresh, list);
}

async function followLog(): Promise<void> {
  const list = document.querySelector('#log')!;
  document.querySelector<HTMLElement>('#clear')!.onclick = () => list.replaceChildren();
  for (let since = 0; ; await new Promise((done) => setTimeout(done, REFRESH_MS))) {
    const entries = (await read(`/practice/log?since=${since}`).catch(() => [])) as {
      at: number;
      what: string;
      detail: unknown;
    }[];
    for (const { at, what, detail } of entries) {
      since = at;
      const item = make('li', { textContent: JSON.stringify(detail).slice(0, 600) });
      item.prepend(make('b', { textContent: `${new Date(at).toLocaleTimeString()} ${what}` }));
      list.prepend(item);
    }
    while (list.childElementCount > MOST_ENTRIES) list.lastElementChild!.remove();
  }
}

async function pull(path: string, ...values: unknown[]): Promise<void> {
  const given = values.map((value) =>
    typeof value === 'string' && value.startsWith('?') ? (prompt(value.slice(1)) ?? '') : value,
  );
  const response = await fetch('/practice/lever', { method: 'POST', body: JSON.stringify({ path, values: given }) });
  document.querySelector('[role=status]')!.textContent = `${path}: ${response.ok ? 'done' : 'refused'}`;
}

const read = async (url: string) => (await fetch(url)).json();

function make<Tag extends keyof HTMLElementTagNameMap>(tag: Tag, properties: Record<string, string>) {
  return Object.assign(document.createElement(tag), properties);
}

function section(title: string, ...content: HTMLElement[]): HTMLElement {
  const box = make('section', {});
  box.append(make('h2', { textContent: title }), ...content);
  return box;
}

function field(text: string, input: HTMLElement): HTMLElement {
  const label = make('label', { textContent: text });
  label.append(input);
  return label;
}

function button(textContent: string, action: () => Promise<void>): HTMLElement {
  const made = make('button', { textContent });
  made.onclick = action;
  return made;
}

function choice(values: readonly string[]): HTMLSelectElement {
  const select = make('select', {});
  select.append(...values.map((textContent) => make('option', { textContent })));
  return select;
}
