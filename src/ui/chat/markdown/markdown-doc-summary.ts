/**
 * Sums up a Markdown text in a title and a few counts, looking at each trimmed line by itself.
 */
export interface MarkdownDocSummary {
  title: string;
  lineCount: number;
  headingCount: number;
  checkedTasks: number;
  totalTasks: number;
}

/** What a card shows of a Markdown document. */
export function summarizeMarkdownDoc(text: string, fileName: string): MarkdownDocSummary {
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  const headings = lines.filter((line) => /^#{1,4}\s/.test(line));
  // A line that is no task gives an empty list, which `flatMap` drops; what remains are the signs
  // in the boxes.
  const tasks = lines.flatMap((line) => /^[-*•]\s+\[([ xX])\]\s/.exec(line)?.[1] ?? []);
  // Only the first heading can give the title, and only at level 1: with "## a" before "# b" the
  // file's name is used.
  const [, title] = /^#\s+(.+)$/.exec(headings[0] ?? "") ?? [];
  return {
    title: title ?? fileName.replace(/\.md$/i, "").replace(/[_-]+/g, " "),
    lineCount: lines.length,
    headingCount: headings.length,
    checkedTasks: tasks.filter((mark) => mark !== " ").length,
    totalTasks: tasks.length,
  };
}
