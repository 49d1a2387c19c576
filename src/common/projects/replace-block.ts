/** A file with a block replaced, or the lines on which the block stands instead of once. */
type ReplacedBlock = { content: string; line: number; places: number } | { found: number[] };

/** Puts one text in the place of another, which must stand in the file exactly once, unless it is meant wherever it stands. */
export function replaceBlock(text: string, searchBlock: string, replacement: string, isMeantEverywhere = false): ReplacedBlock {
  // Models write plain line ends, also for files from Windows.
  const lineEnd = text.includes("\r\n") ? "\r\n" : "\n";
  const asInFile = (block: string) => block.replace(/\r?\n/g, lineEnd);
  const parts = text.split(asInFile(searchBlock));
  const searchedLines = searchBlock.split("\n").length - 1;
  const found: number[] = [];
  let line = 1;
  for (const part of parts.slice(0, -1)) {
    line += part.split("\n").length - 1;
    found.push(line);
    line += searchedLines;
  }
  const [first] = found;
  if (first !== undefined && (found.length === 1 || isMeantEverywhere)) return { content: parts.join(asInFile(replacement)), line: first, places: found.length };
  // Some copy the numbers of the lines too, as they have read them.
  const plain = withoutLineNumbers(searchBlock);
  const isNumbered = plain.trim() && searchBlock.split("\n").every((part) => lineNumber.test(part) || !part.trim());
  return found.length === 0 && isNumbered ? replaceBlock(text, plain, withoutLineNumbers(replacement), isMeantEverywhere) : { found };
}

const lineNumber = /^\d+: ?/;

function withoutLineNumbers(block: string): string {
  return block.split("\n").map((line) => line.replace(lineNumber, "")).join("\n");
}
