// An app that is being worked on loads anew with each change of its files. What stands in its fields by then stays there, and so does the cursor.
(() => {
  const isOwnApp = /^(?:localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(location.hostname);
  if (!isOwnApp || window !== top) return;
  const key = `daravor-written ${location.pathname}`;
  const longestWaitMs = 5000;
  const fields = () => [...document.querySelectorAll("input:not([type=password], [type=file], [type=hidden], [type=submit], [type=button]), textarea, select")];
  const nameOf = (field) => [field.localName, field.type, field.id, field.name, field.form?.id ?? ""].join(" ");
  const isTick = ({ type }) => type === "checkbox" || type === "radio";
  // What the app itself has put into a field is the app's to keep.
  const written = new WeakSet();
  for (const type of ["input", "change"]) addEventListener(type, ({ isTrusted, target }) => isTrusted && written.add(target), true);
  const soonMs = 1000;
  let putBackAt = -Infinity;

  addEventListener("pagehide", () => {
    // Some apps load anew because of what has just been put back.
    if (performance.now() - putBackAt < soonMs) return;
    const counts = new Map();
    const kept = fields().flatMap((field) => {
      const name = nameOf(field);
      const number = counts.get(name) ?? 0;
      counts.set(name, number + 1);
      const isInFront = field === document.activeElement;
      if (!isInFront && !written.has(field)) return [];
      return [{ name, number, isInFront, ...(written.has(field) && { value: isTick(field) ? field.checked : field.value }) }];
    });
    if (kept.length > 0) sessionStorage.setItem(key, JSON.stringify(kept));
  });

  const kept = sessionStorage.getItem(key);
  sessionStorage.removeItem(key);
  if (!kept || performance.getEntriesByType("navigation")[0]?.type !== "reload") return;
  let waiting = JSON.parse(kept);

  /** Many an app draws its fields only later, and hears of what is written by its events. */
  function putBack() {
    waiting = waiting.filter(({ name, number, value, isInFront }) => {
      const field = fields().filter((other) => nameOf(other) === name)[number];
      if (!field) return true;
      if (value !== undefined) {
        written.add(field);
        putBackAt = performance.now();
        if (isTick(field) && field.checked !== value) field.click();
        if (!isTick(field) && field.value !== value) {
          field.value = value;
          for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
        }
      }
      if (isInFront) field.focus();
      return false;
    });
    if (waiting.length === 0) observer.disconnect();
  }

  const observer = new MutationObserver(putBack);
  addEventListener("DOMContentLoaded", () => {
    observer.observe(document, { childList: true, subtree: true });
    putBack();
    setTimeout(() => observer.disconnect(), longestWaitMs);
  });
})();
