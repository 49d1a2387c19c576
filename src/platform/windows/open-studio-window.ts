/**
 * Opens a window of the studio's own, or brings the one of that name to the front. To open its address again would load it
 * anew, and end what runs there.
 */
export function openStudioWindow(query: string, name: string, size: { width: number; height: number }): void {
  const features = `width=${size.width},height=${size.height},menubar=no,toolbar=no,location=no,status=no`;
  if (showsStudio(open("", name, features))) return;
  open(`${location.origin}${location.pathname}?${query}`, name, features);
}

/** Not one that has just been made, nor one that could not load. */
function showsStudio(opened: Window | null): boolean {
  try {
    if (opened?.location.origin !== location.origin) return false;
    opened.focus();
    return true;
  } catch {
    return false;
  }
}
