/** Runs in an app's page, before any script of its own: of the two ways to copy a text, the browser closes the one that most pages take. */
export function letCopy(): void {
  async function writeText(text: unknown): Promise<void> {
    const give = (event: ClipboardEvent) => {
      event.stopImmediatePropagation();
      event.preventDefault();
      event.clipboardData?.setData("text/plain", String(text));
    };
    addEventListener("copy", give, true);
    const isCopied = document.execCommand("copy");
    removeEventListener("copy", give, true);
    if (!isCopied) throw new DOMException("Nothing was copied.", "NotAllowedError");
  }
  // Outside of a secure page, there is none.
  const { clipboard = {} } = navigator as Partial<Navigator>;
  Object.defineProperty(navigator, "clipboard", { value: Object.assign(clipboard, { writeText }), configurable: true });
}
