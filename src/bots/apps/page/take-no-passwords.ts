/**
 * Runs in an app's page, before any script of its own. What an app knows, its bot and thus a model may read, in whatever disguise: so what its
 * owner types into a field for a password never gets there.
 */
export function takeNoPasswords(): void {
  const { apply } = Reflect;
  const hint = "Apps take no passwords";
  /** Many a page shows what was typed, and the field is then like any other. */
  const fields = new WeakSet<Element>();
  const isOne = fields.has.bind(fields);
  const note = fields.add.bind(fields);
  const styleOf = getComputedStyle;
  const { attachShadow, matches, setAttribute } = Element.prototype;
  const { preventDefault, stopImmediatePropagation, composedPath } = Event.prototype;
  const readKey = Object.getOwnPropertyDescriptor(KeyboardEvent.prototype, "key")?.get as () => string;
  const isHidden = (field: Element) => apply(matches, field, ["input[type=password]"]) || !["", "none"].includes(styleOf(field).getPropertyValue("-webkit-text-security"));

  // Else nobody could see there which field is meant.
  Element.prototype.attachShadow = function (init) {
    return apply(attachShadow, this, [{ ...init, mode: "open" }]) as ShadowRoot;
  };
  const fieldOf = (event: Event) => (apply(composedPath, event, []) as EventTarget[])[0];
  /** Markup can close a part off without a script. It shows when text goes into something that takes none: from then on, nothing is typed there. */
  let hasClosedPart = false;
  const takesText = (field: Element) => apply(matches, field, [":read-write"]) as boolean;
  addEventListener("beforeinput", (event) => {
    const field = fieldOf(event);
    hasClosedPart ||= field instanceof Element && !takesText(field);
  }, true);
  const keepOut = (event: Event) => {
    const field = fieldOf(event);
    if (!(field instanceof Element) || !(isOne(field) || isHidden(field) || (hasClosedPart && !takesText(field)))) return;
    note(field);
    apply(setAttribute, field, ["placeholder", hint]);
    apply(stopImmediatePropagation, event, []);
    // With these, one leaves the field.
    const leaves = event instanceof KeyboardEvent && ["Tab", "Escape"].includes(apply(readKey, event, []) as string);
    if (!leaves) apply(preventDefault, event, []);
  };
  for (const type of ["keydown", "keypress", "keyup", "beforeinput", "input", "textInput", "compositionstart", "compositionupdate", "compositionend", "paste", "drop"]) {
    addEventListener(type, keepOut, true);
  }
}
