/** The path of an operation, with its parameters in the order given. */
export function operationPath(operation: string, parameters: Record<string, string> = {}): string {
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `/_operations/${operation}${query.length > 0 ? `?${query.join('&')}` : ''}`;
}
