/** The system's own words for it tell the owner nothing. */
const systemReasons: Readonly<Record<string, (path: string) => string>> = {
  ENOENT: (path) => `"${path}" isn't there.`,
  EACCES: (path) => `The studio may not open "${path}".`,
  EPERM: (path) => `The studio may not open "${path}".`,
  EROFS: (path) => `Nothing can be written where "${path}" lies.`,
  EBUSY: (path) => `Another program holds "${path}".`,
  EIO: (path) => `The disk doesn't give "${path}". It may be broken, or have been pulled out.`,
};

/** What went wrong, in the words of whatever was thrown, or in these where it has none. */
export function reasonOf(error: unknown, otherwise = ""): string {
  const { code, path, syscall } = (error ?? {}) as { code?: unknown; path?: unknown; syscall?: unknown };
  if (code === "ENOSPC" || code === "EDQUOT") return "The disk is full.";
  // A program that can't be started has a path, too.
  const isAboutFile = typeof path === "string" && !String(syscall).startsWith("spawn");
  const reason = isAboutFile && systemReasons[String(code)]?.(path);
  const [said, name] = error instanceof Error ? [error.message, error.name] : [String(error), ""];
  return reason || said || otherwise || name;
}
