const marks = [
  /\b(?:TODO|FIXME)\b/,
  /\b(?:not (?:yet )?implemented|NotImplemented(?:Error|Exception)?|unimplemented|lorem ipsum|coming soon)\b/i,
];
const comment = /(?:\/\/|\/\*|^\+\s*\*|#|<!--|--)\s/;
/** Outside of comments, an app may be about todos, and its fields have placeholders. */
const markInComment = /\b(?:todo|fixme|stub(?:bed)?|placeholder)\b/i;
/** Plans and notes list what is still to be done. */
const isProse = /\.(?:md|mdx|txt|rst)"?$/i;

/** The lines that a diff adds and that look like work left undone. */
export function unfinishedLines(diff: string): string[] {
  return diff.split(/^(?=diff --git )/m).filter((file) => !isProse.test(file.split("\n", 1)[0] ?? "")).flatMap((file) =>
    file.split("\n").filter((line) => /^\+(?!\+\+ )/.test(line) && isUnfinished(line)));
}

function isUnfinished(line: string): boolean {
  return marks.some((mark) => mark.test(line)) || markInComment.test(line.split(comment).slice(1).join(" "));
}
