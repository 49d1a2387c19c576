/** What a page script answers, also when it gave nothing or failed. */
export type PageScriptAnswer<Value = unknown> = { ok: true; value?: Value } | { ok: false; error: string };

/**
 * The text that runs a function in a foreign page and answers a `PageScriptAnswer`.
 *
 * The page gets the function's own text and nothing else of its file. So write it as a function
 * declaration or an arrow function, and use only its arguments, functions declared inside it and
 * what every page has: no import, no constant or helper from outside; nor `using` or `import()`, which the
 * build turns into calls of its own helpers. Arguments and value travel as JSON.
 */
export function toPageScript<Args extends unknown[]>(run: (...args: Args) => unknown, args: Args): string {
  return `(() => { "use strict"; return (${answer})(${run}, ${asLiteral(JSON.stringify(args))}); })()`;
}

/** Runs in the page, so the rules above hold for it as well. */
async function answer(run: (...args: never[]) => unknown, argsText: string): Promise<PageScriptAnswer> {
  try {
    const valueText = JSON.stringify(await run(...(JSON.parse(argsText) as never[]))) as string | undefined;
    return valueText === undefined ? { ok: true } : { ok: true, value: JSON.parse(valueText) };
  } catch (error) {
    const text: unknown = (error as Error | null)?.message ?? error;
    return { ok: false, error: typeof text === "string" && text ? text : "The page script failed." };
  }
}

/** A string literal that also stands inside a script element and in old script engines. */
function asLiteral(text: string): string {
  return JSON.stringify(text).replace(/[<\u2028\u2029]/g, (character) => {
    return `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`;
  });
}
