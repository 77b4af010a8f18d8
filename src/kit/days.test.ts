import { afterEach, expect, test, vi } from 'vitest';
import { addDaysToDayKey, localDayKey, toDateKey, utcDay } from './days';

afterEach(() => void vi.unstubAllEnvs());

test('a day is the phone’s day, except where a record counts in UTC', () => {
  vi.stubEnv('TZ', 'Indian/Antananarivo');
  const instants = ['2026-12-31T20:59:00Z', '2026-12-31T21:00:00Z'].map((text) => new Date(text));
  expect(instants.map(localDayKey)).toEqual(['2026-12-31', '2027-01-01']);
  expect(instants.map(utcDay)).toEqual(['2026-12-31', '2026-12-31']);
  expect(
    ['2024-03-10T21:30:00Z', ' 2024-03-10 ', '2024-02-30', 'soon', '', null, new Date(Number.NaN), new Date(0)].map(
      toDateKey,
    ),
  ).toEqual(['2024-03-11', '2024-03-10', '', '', '', '', '', '1970-01-01']);
});

test('days move over month and year ends, by whole days', () => {
  const moved = [addDaysToDayKey('2026-12-31', 1.9), addDaysToDayKey('2028-03-01', -1), addDaysToDayKey('', 1)];
  expect(moved).toEqual(['2027-01-01', '2028-02-29', '']);
});
