const whole = /^\s*(?:[-*+]|\d+\.)\s+\[[ xX~/-]\]\s/;
/** "1) [] Pay", "• [✓] Pay", "[ ] Pay", "- \[x\] Pay", "☐ Pay"; but "[x] = done" explains them */
const written = /^(\s*)(?:([-*+•]|\d+[.)])\s*)?(?:\\?\[\s{0,3}([xX~/✓✔-]?)\s{0,3}\\?\]|([☐☑☒⬜✅])\uFE0F?)(?=\s+[^\s=])/u;

/** A step of a plan in the one form that all its readers know, however people, editors and small models write it. Any other line stays. */
export function withWholeBox(line: string, { isInChecklist = false } = {}): string {
  const [found, indent = "", marker = "-", mark = "", sign = ""] = written.exec(line) ?? [];
  // Elsewhere, "✅" only praises.
  if (found === undefined || whole.test(line) || (sign === "✅" && !isInChecklist)) return line;
  const box = /[xX✓✔☑☒✅]/u.test(mark + sign) ? "x" : mark ? "~" : " ";
  return `${indent}${marker.replace("•", "-").replace(")", ".")} [${box}]${line.slice(found.length)}`;
}

/** Whether somebody has written a checklist with signs for its boxes. */
export function isChecklistOfSigns(markdown: string): boolean {
  return markdown.includes("⬜");
}
