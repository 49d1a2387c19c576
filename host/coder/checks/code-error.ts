/** What a compiler has against a file of the project. */
export interface CodeError {
  /** Relative to the project's folder. */
  filePath: string;
  /** From 1. */
  line: number;
  message: string;
}

/** Those that weren't there before. */
export function newErrors(before: readonly CodeError[], after: readonly CodeError[]): CodeError[] {
  const old = before.map(errorKey);
  return after.filter((error) => {
    const at = old.indexOf(errorKey(error));
    if (at >= 0) old.splice(at, 1);
    return at < 0;
  });
}

/** The same error also when lines above it were added. */
function errorKey({ filePath, message }: CodeError): string {
  return `${filePath}\0${message}`;
}
