// Gives what the page can be used by, each with the marks by which it is found again.
(() => {
  const { daravorKit: kit, daravorUsable } = globalThis;
  const tidy = (text) => (text ?? "").replace(/\s+/g, " ").trim().slice(0, 80);
  const usable = daravorUsable?.filter((element) => element.isConnected)
    ?? [...document.querySelectorAll("a[href], button, input:not([type=hidden]), select, textarea, summary, [role=button], [role=tab], [role=link]")];
  const nameOf = (element) => kit?.describe(element).label
    ?? (tidy(element.ariaLabel) || tidy(element.labels?.[0]?.innerText) || tidy(element.innerText) || tidy(element.placeholder));
  const roles = { a: "link", button: "button", summary: "button", select: "combobox", input: "textbox", textarea: "textbox" };
  const selectorOf = (element, names) => {
    for (const name of names) {
      const value = element.getAttribute(name);
      const selector = `[${name}=${JSON.stringify(value)}]`;
      if (value && !/\d{2}|^:/.test(value) && document.querySelectorAll(selector).length === 1) return selector;
    }
    return undefined;
  };
  const anchors = usable.filter((element) => element.checkVisibility()).slice(0, 500).map((element) => ({
    ariaName: nameOf(element),
    ariaRole: element.getAttribute("role") ?? kit?.kindOf(element) ?? roles[element.localName] ?? "",
    tagName: element.localName,
    testIdSelector: selectorOf(element, ["data-testid", "data-test-id", "data-test", "data-qa", "data-cy"]),
    stableCssSelector: selectorOf(element, ["id", "name"]),
  }));
  return {
    url: location.href,
    title: document.title.slice(0, 200),
    anchors: anchors.filter(({ ariaName }) => ariaName),
  };
})()
