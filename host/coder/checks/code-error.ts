/** What a compiler has against a file of the project. */
export interface CodeError {
  /** Relative to the project's folder. */
  filePath: string;
  /** From 1. */
  line: number;
  message: string;
}

/** The same error also when lines above it were added. */
export function errorKey({ filePath, message }: CodeError): string {
  return `${filePath}\0${message}`;
}
