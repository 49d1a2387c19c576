/** What the owner can do when this machine has no browser for the views, in one sentence. */
export function missingBrowserHint(): string {
  const chosen = process.env["DARAVOR_CHROMIUM"];
  if (chosen) return `DARAVOR_CHROMIUM names "${chosen}", which is no program: correct it and start the studio again to browse here.`;
  const step = process.platform === "linux"
    ? "Install Chromium (on Debian and Ubuntu: sudo apt install chromium)"
    : "Install Google Chrome";
  return `${step} and reload this page to browse here, or name another browser in DARAVOR_CHROMIUM.`;
}
