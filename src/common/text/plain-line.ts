/** The words of a Markdown text in one line, for places that draw no Markdown. */
export function plainLine(markdown: string): string {
  return markdown
    .split("\n")
    .map((line) => line.trim())
    // Rules, and the line under the headers of a table.
    .filter((line) => !/^[\s|:-]*$/.test(line))
    .map((line) => (line.startsWith("|") ? cellsOf(line).join(" · ") : line.replace(/^(?:#{1,6}|>|[-*•])\s+/, "")))
    .join(" ")
    .replace(/!?\[([^\]]*)\]\([^\s)]*\)/g, "$1")
    .replace(/\*\*|~~|(?<!\\)`+/g, "")
    // A sign that is meant as it stands, such as "\$25"; not the folder in "C:\_work".
    .replace(/(?<![:\\])\\([*_~`$#>])/g, "$1");
}

function cellsOf(row: string): string[] {
  return row.split(/(?<!\\)\|/).map((cell) => cell.trim()).filter(Boolean);
}
