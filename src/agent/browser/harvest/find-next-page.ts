/** The control that shows more rows, in page pixels. */
export interface NextPage {
  /** "more" adds rows below those that stand there, "next" replaces them. */
  kind: "next" | "more";
  x: number;
  y: number;
}

/** Runs in the page: brings the control into view. Null at the last page. */
export async function findNextPage(): Promise<NextPage | null> {
  const roots: (Document | ShadowRoot)[] = [document];
  for (const root of roots) {
    for (const element of root.querySelectorAll("*")) if (element.shadowRoot) roots.push(element.shadowRoot);
  }
  const controls = roots.flatMap((root) => [...root.querySelectorAll("a, button, [role=button], [role=link], input[type=button], input[type=submit]")]);
  const usable = controls.filter((control) => control.checkVisibility({ visibilityProperty: true, opacityProperty: true }));

  const wordsOf = (control: Element) => {
    const text = (control as HTMLElement).innerText?.trim() || (control as HTMLInputElement).value || "";
    return [text, control.getAttribute("aria-label") ?? "", control.getAttribute("title") ?? ""].map((words) => words.replace(/\s+/g, " ").trim());
  };
  const isOff = (control: Element) => {
    const item = control.closest("li") ?? control;
    return (control as HTMLButtonElement).disabled
      || [control, item].some((element) => element.getAttribute("aria-disabled") === "true" || /(?:^|[\s_-])(?:is-)?disabled(?:$|[\s_-])/i.test(element.getAttribute("class") ?? ""));
  };
  const next = /^(?:go to )?(?:the )?next(?: page| results| \d+)?\s*[›»>→]*$|^[›»>→]$|^(?:nächste|weiter|suivant|siguiente)(?: seite)?\s*[›»>→]*$/i;
  const more = /^(?:load|show|see|view)(?: \d+)? more(?: \w+){0,2}$|^more results$|^mehr (?:laden|anzeigen)$/i;
  const isIn = (control: Element) => control.closest("[class*=pagin i], [class*=pager i], [aria-label*=pagin i], nav, tfoot") !== null;

  const byWords = (pattern: RegExp) => usable.filter((control) => wordsOf(control).some((words) => pattern.test(words)));
  const byRelation = usable.filter((control) => control.getAttribute("rel") === "next");
  const nexts = [...byRelation, ...byWords(next)].sort((one, other) => Number(isIn(other)) - Number(isIn(one)));
  // Of numbered pages the one after the current.
  const current = roots.flatMap((root) => [...root.querySelectorAll('[aria-current="page"], [class*=pagin i] .active, [class*=pagin i] .current')])
    .map((element) => Number((element as HTMLElement).innerText?.trim())).find((number) => number > 0);
  const numbered = current ? usable.filter((control) => isIn(control) && wordsOf(control)[0] === String(current + 1)) : [];

  const found = nexts.find((control) => !isOff(control)) ?? (nexts.length > 0 ? undefined : numbered.find((control) => !isOff(control)));
  const control = found ?? byWords(more).find((candidate) => !isOff(candidate));
  if (!control) return null;
  control.scrollIntoView({ block: "center", behavior: "instant" });
  await new Promise((resolve) => setTimeout(resolve, 50));
  const box = [...control.getClientRects()].find(({ width, height }) => width > 0 && height > 0);
  return box ? { kind: found ? "next" : "more", x: box.x + box.width / 2, y: box.y + box.height / 2 } : null;
}
