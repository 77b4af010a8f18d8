const ENTER_AFTER_MS = 50;

/** Where a list will be, while its first read runs. */
export function ListSkeleton({ rows = 6 }: { rows?: number }) {
  return (
    <div className="list skeletons" aria-hidden="true">
      {Array.from({ length: rows }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: placeholders have no identity
        <div key={index} className="card skeleton" style={{ animationDelay: `${index * ENTER_AFTER_MS}ms` }}>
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
