/** "-- " begins a signature; other lines of the kind are "--- Forwarded message ---". */
export function isMark(line: string): boolean {
  return /^-- ?$|^(?:-{3,}|_{3,}) ?\p{L}.*[-_]{3,}$/u.test(line);
}

/** As in "On 4 May, Ana wrote:". */
export function isIntroduction(line = ""): boolean {
  return /[\d@].*:$/.test(line.trim());
}
