/**
 * Runs in an app's page, before any script of its own: lets it read the numbers that its owner types. Of "12,50", a browser in English makes
 * 1250 in a field for numbers, and most pages make nothing, or 12, of the text.
 */
export function readCommas(): void {
  const { typedAmount } = globalThis as unknown as { typedAmount: (text: string) => number };
  let isReading = false;
  const readWith = (plain: (given: unknown) => number, form: RegExp) => (given: unknown) => {
    if (isReading || typeof given !== "string" || !given.includes(",") || !form.test(given)) return plain(given);
    isReading = true;
    const number = typedAmount(given);
    isReading = false;
    return Number.isNaN(number) ? plain(given) : number;
  };
  // Pages tell by it whether a text is a number: "Oak Street 5, Austin" is none.
  const toNumber = readWith(Number, /^\P{L}*$/u);
  const toWhole = parseInt;
  Number.parseFloat = readWith(parseFloat as (given: unknown) => number, /^[^\p{L}\d]*\d/u);
  Number.parseInt = (given: unknown, radix?: number) => toWhole(String(given).replace(/(?<=^\s*[1-9]\d{0,2}(?:,\d{3})*),(?=\d{3}(?!\d))/g, ""), radix);
  Object.assign(globalThis, {
    parseFloat: Number.parseFloat,
    parseInt: Number.parseInt,
    Number: new Proxy(Number, { apply: (_plain, _self, given: unknown[]) => (given.length > 0 ? toNumber(given[0]) : 0) }),
  });
  Number.prototype.constructor = Number;

  const digitsOf = (number: string) => number.replace(/\D/g, "");
  /** What stands in a field since a comma was typed there, and what came last. */
  let typed: { field: HTMLInputElement; text: string; last: string } | null = null;
  let isCorrecting = false;
  addEventListener("beforeinput", ({ target, data, inputType }) => {
    const field = target as HTMLInputElement;
    if (isCorrecting || field.type !== "number") return;
    const last = data ?? "";
    const before = typed?.field === field ? typed.text : last.includes(",") ? field.value : null;
    // Whoever deletes something goes on with what he sees.
    typed = before !== null && inputType.startsWith("insert") ? { field, text: before + last, last } : null;
  }, true);
  addEventListener("input", (event) => {
    if (isCorrecting || !typed || typed.field !== event.target) return;
    const { field, last } = typed;
    // It may have taken the place of what stood there, or stand in the middle of it.
    const text = [typed.text, last].find((some) => digitsOf(some) === digitsOf(field.value));
    typed = text === undefined ? null : { field, text, last };
    const number = typedAmount(text ?? "");
    if (Number.isNaN(number) || number === field.valueAsNumber) return;
    event.stopImmediatePropagation();
    isCorrecting = true;
    field.select();
    // As if it were typed, or the page would hear of no change.
    document.execCommand("insertText", false, String(number));
    isCorrecting = false;
  }, true);
}
