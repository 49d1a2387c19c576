/** A file with one block replaced, or how often the block stands there instead of once. */
type ReplacedBlock = { content: string; line: number } | { found: number };

/** Puts one text in the place of another, which must stand in the file exactly once. */
export function replaceBlock(text: string, searchBlock: string, replacement: string): ReplacedBlock {
  // Models write plain line ends, also for files from Windows.
  const lineEnd = text.includes("\r\n") ? "\r\n" : "\n";
  const asInFile = (block: string) => block.replace(/\r?\n/g, lineEnd);
  const parts = text.split(asInFile(searchBlock));
  if (parts.length !== 2) return { found: parts.length - 1 };
  return { content: parts.join(asInFile(replacement)), line: parts[0]?.split("\n").length ?? 1 };
}
