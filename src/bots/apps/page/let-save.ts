/** What a page wants to give its owner as a file. */
export interface AppFile {
  name: string;
  /** Or its address, which begins with "data:". */
  content: Blob | string;
}

/** Runs in an app's page, before any script of its own: its closed frame lets no file out, so what a link there would save goes to the studio. */
export function letSave(): void {
  const files = new Map<string, Blob>();
  const { createObjectURL, revokeObjectURL } = URL;
  URL.createObjectURL = (given) => {
    const address = createObjectURL(given);
    if (given instanceof Blob) files.set(address, given);
    return address;
  };
  URL.revokeObjectURL = (address) => {
    files.delete(address);
    revokeObjectURL(address);
  };
  const save = (link: HTMLAnchorElement) => {
    const content = files.get(link.href) ?? (link.href.startsWith("data:") ? link.href : null);
    if (!content || !link.hasAttribute("download")) return false;
    parent.postMessage({ type: "daravor_file", file: { name: link.download, content } satisfies AppFile }, "*");
    return true;
  };
  document.addEventListener("click", (event) => {
    const link = (event.target as Element).closest("a");
    if (link && !event.defaultPrevented && save(link)) event.preventDefault();
  });
  // Most pages press a link that stands nowhere in them.
  const { click } = HTMLElement.prototype;
  HTMLAnchorElement.prototype.click = function () {
    if (this.isConnected || !save(this)) click.call(this);
  };
}
