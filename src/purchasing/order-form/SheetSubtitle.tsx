import { Fragment, type ReactNode } from 'react';

/** What a sheet is about, in parts: names as data, texts in a `span`. What is empty is left out. */
export const SheetSubtitle = ({ parts }: { parts: readonly ReactNode[] }) => (
  <>
    {parts.filter(Boolean).map((part, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts never move
      <Fragment key={index}>
        {index > 0 && ' · '}
        {part}
      </Fragment>
    ))}
  </>
);
