// Runs in the agent's world of a page: keeps the newest of what `page-records.js` tells. The page could tell lies
// here, but only about itself.
if (window === top && globalThis.daravorRecordedDocument !== document) {
  globalThis.daravorRecordedDocument = document;
  const records = globalThis.__vyraDevTools = { consoleLogs: [], networkCalls: [], exceptions: [] };
  const keep = (list, item, most) => {
    list.push(item);
    if (list.length > most) list.shift();
  };
  const hear = ({ detail }) => {
    if (detail?.kind === "console") keep(records.consoleLogs, String(detail.text), 20);
    if (detail?.kind === "exception") keep(records.exceptions, String(detail.text), 20);
    if (detail?.kind !== "network") return;
    const { method, url, status, ok, error, durationMs } = detail;
    const call = { method: String(method), url: String(url), status: Number(status), ok: ok === true, error: String(error) };
    keep(records.networkCalls, { ...call, durationMs: Math.round(durationMs) }, 25);
  };
  const listen = () => document.addEventListener("daravor-record", hear);
  listen();
  // A page that writes itself anew with document.open() takes all listeners away.
  new MutationObserver(listen).observe(document, { childList: true });
}
