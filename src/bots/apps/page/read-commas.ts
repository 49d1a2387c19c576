/**
 * Runs in an app's page, before any script of its own: lets it read the numbers that its owner types. Of "12,50", a browser in English makes
 * 1250 in a field for numbers, and most pages make nothing, or 12, of the text.
 */
export function readCommas(): void {
  const { typedNumber } = globalThis as unknown as { typedNumber: (text: string) => number };
  let isReading = false;
  const readWith = (plain: (given: unknown) => number) => (given: unknown) => {
    if (isReading || typeof given !== "string" || !given.includes(",")) return plain(given);
    isReading = true;
    const number = typedNumber(given.replace(/^[^\d+-]*?(?=[+-]?[.,]?\d)|\D+$/g, ""));
    isReading = false;
    return Number.isNaN(number) ? plain(given) : number;
  };
  const toNumber = readWith(Number);
  Number.parseFloat = readWith(parseFloat as (given: unknown) => number);
  Object.assign(globalThis, {
    parseFloat: Number.parseFloat,
    Number: new Proxy(Number, { apply: (_plain, _self, given: unknown[]) => (given.length > 0 ? toNumber(given[0]) : 0) }),
  });

  /** What stands in a field since a comma was typed there. */
  let typed: { field: HTMLInputElement; text: string } | null = null;
  let isCorrecting = false;
  addEventListener("beforeinput", ({ target, data, inputType }) => {
    const field = target as HTMLInputElement;
    if (isCorrecting || field.type !== "number") return;
    const before = typed?.field === field ? typed.text : data?.includes(",") ? field.value : null;
    // Whoever deletes something goes on with what he sees.
    typed = before !== null && inputType.startsWith("insert") ? { field, text: before + (data ?? "") } : null;
  }, true);
  addEventListener("input", (event) => {
    const { field, text } = typed ?? {};
    if (isCorrecting || !field || !text || field !== event.target) return;
    const digitsOf = (number: string) => number.replace(/\D/g, "");
    const number = typedNumber(text);
    // Else it was typed into the middle.
    if (digitsOf(text) !== digitsOf(field.value) || Number.isNaN(number) || number === field.valueAsNumber) return;
    event.stopImmediatePropagation();
    isCorrecting = true;
    field.select();
    // As if it were typed, or the page would hear of no change.
    document.execCommand("insertText", false, String(number));
    isCorrecting = false;
  }, true);
}
