// An app that is being worked on loads anew with each change of its files. What stands in its fields by then stays there, and so does the cursor.
(() => {
  const isOwnApp = /^(?:localhost|127\.\d+\.\d+\.\d+|\[::1\])$/.test(location.hostname);
  if (!isOwnApp || window !== top) return;
  const key = `daravor-written ${location.pathname}`;
  const longestWaitMs = 5000;
  const fields = () => [...document.querySelectorAll("input:not([type=password], [type=file], [type=hidden], [type=submit], [type=button]), textarea, select")];
  const nameOf = (field) => [field.localName, field.type, field.id, field.name, field.form?.id ?? ""].join(" ");
  const isTick = ({ type }) => type === "checkbox" || type === "radio";
  const isWritten = (field) => {
    if (field.localName === "select") return [...field.options].some((option) => option.selected !== option.defaultSelected);
    return isTick(field) ? field.checked !== field.defaultChecked : field.value !== field.defaultValue;
  };

  addEventListener("pagehide", () => {
    const counts = new Map();
    const written = fields().flatMap((field) => {
      const name = nameOf(field);
      const number = counts.get(name) ?? 0;
      counts.set(name, number + 1);
      const isInFront = field === document.activeElement;
      return isInFront || isWritten(field) ? [{ name, number, value: isTick(field) ? field.checked : field.value, isInFront }] : [];
    });
    if (written.length > 0) sessionStorage.setItem(key, JSON.stringify(written));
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
      if (isTick(field) && field.checked !== value) field.click();
      if (!isTick(field) && field.value !== value) {
        field.value = value;
        for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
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
