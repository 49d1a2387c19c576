// Gives what the page can be used by, each with the marks by which it is found again.
(() => {
  const longest = 500;
  const roles = { a: "link", button: "button", summary: "button", select: "combobox", input: "textbox", textarea: "textbox" };
  const tidy = (text) => (text ?? "").replace(/\s+/g, " ").trim().slice(0, 80);
  // The first source that isn't empty after tidying wins, so a field's label goes before its
  // placeholder.
  const nameOf = (element) => tidy(element.ariaLabel) || tidy(element.labels?.[0]?.innerText) || tidy(element.innerText) || tidy(element.placeholder);
  /** For a page that the agent hasn't read. */
  const describePlainly = () => {
    const plain = "a[href], button, input:not([type=hidden]), select, textarea, summary, [role=button], [role=tab], [role=link]";
    // Hidden elements are dropped before the cut, so they use up none of the 500 places.
    const seen = [...document.querySelectorAll(plain)].filter((element) => element.checkVisibility()).slice(0, longest);
    return seen.map((element) => ({ element, label: nameOf(element), kind: roles[element.localName] ?? "" }));
  };
  // Gives the first mark that matches one element alone. Values with two digits in a row or a
  // leading colon, such as `item-42` or `:r1:`, are passed over: they tend to be generated and may
  // differ at the next load.
  const selectorOf = (element, names) => {
    for (const name of names) {
      const value = element.getAttribute(name);
      const selector = `[${name}=${JSON.stringify(value)}]`;
      if (value && !/\d{2}|^:/.test(value) && document.querySelectorAll(selector).length === 1) return selector;
    }
    return undefined;
  };
  const { daravorProgram: program } = globalThis;
  // The agent's reading counts only if it belongs to this very document. Without one the plain
  // description steps in, but an empty list is taken as an answer.
  const read = program?.document === document ? program.functions.describeUsable?.(longest) : null;
  const anchors = (read ?? describePlainly()).map(({ element, label, kind }) => ({
    ariaName: label,
    ariaRole: element.getAttribute("role") ?? kind,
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
