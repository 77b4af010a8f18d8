const DECALAGE_MS = 50;

/** Where a list will be, while its first read runs. */
export function ListSkeleton({ rows = 6 }: { rows?: number }) {
  return (
    <div className="list skeletons" aria-hidden="true">
      {Array.from({ length: rows }, (_, rang) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no identity
        <div key={rang} className="card skeleton" style={{ animationDelay: `${rang * DECALAGE_MS}ms` }}>
          <i className="skeleton__tile" />
          <div className="skeleton__lines">
            <i />
            <i />
          </div>
        </div>
      ))}
    </div>
  );
}
