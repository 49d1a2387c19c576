const reorderingMarks = /[\u202A-\u202E\u2066-\u2069]/g;

/** A text for somebody who decides by it: nothing in it turns the order of letters round, or pushes the rest out of sight. */
export function visibleText(text: string): string {
  return text
    .replace(reorderingMarks, "\uFFFD")
    .replace(/([^\S\n]{8})[^\S\n]+/g, "$1")
    .replace(/\n(?:[^\S\n]{0,8}\n)+/g, "\n\n");
}
