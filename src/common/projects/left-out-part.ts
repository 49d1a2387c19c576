const dots = "(?:\\.{3,}|…)";
const kept =
  "(?:existing|remaining|rest|unchanged|same|previous|other|omitted|truncated|bestehend\\p{L}*|vorhanden\\p{L}*|restlich\\p{L}*|übrig\\p{L}*|unverändert\\p{L}*|"
  + "reste|existant\\p{L}*|inchangé\\p{L}*|resto|existente\\p{L}*|esistent\\p{L}*)(?!\\p{L})";
const staying = "(?:unchanged|(?:the )?same|as (?:before|is|it was|they were)|stays?|remains?|here|omitted|unverändert|bleib(?:t|en))";
const parts = "(?:code|file|content|text|document|page|component|function|lines|rows|entries|items|data|list|table)s?";

const gap = new RegExp(`^${dots}[^.…]{1,80}${dots}$|^${dots}\\s[^.…]{0,60}${kept}`, "iu");
const bareDots = new RegExp(`^${dots}$`);
const keptPart = new RegExp(`^(?:the |all )?(?:rest|remainder|existing|remaining|previous|other|everything else)(?: [\\p{L}'’-]+){0,5}? ${staying}\\.?$`, "iu");
const gapInComment = new RegExp(
  `${kept}[^.…]{0,60}${dots}$|^(?:the )?rest of (?:the |your |this )?(?:existing |original )?${parts}$|^(?:your )?(?:existing|previous|original|remaining) ${parts}$|^(?:unchanged|no changes?)$`,
  "iu",
);
const comment = /(?:^|[\s{(;])(?:\/\/+|\/\*+|#+|<!--|--+)(.*)/;
/** What is longer was made by a program. */
const longestLine = 300;
const brackets = /^[\s([{<*-]+|(?:[\s)\]}>]|\*\/|--)+$/g;

/**
 * The first line that only stands for a part of the old text, as in "// ... existing code ...". Models leave out so what they
 * don't change. "" for none.
 */
export function findLeftOutPart(text: string, { path, old }: { path: string; old: string }): string {
  const isProse = /\.(?:md|mdx|markdown|txt)$/i.test(path);
  // There it is a statement, or the end of a document.
  const isDotsCode = /\.(?:pyi?|ya?ml)$/i.test(path);
  // An example in a document may leave out what it likes.
  const own = isProse ? text.replace(/^(```|~~~)[^]*?^\1|^#+ .*$/gm, "") : text;
  const isGap = (line: string) => {
    const whole = line.replace(brackets, "").trim();
    const remark = (comment.exec(line)?.[1] ?? "").replace(brackets, "").trim();
    return gap.test(whole) || keptPart.test(whole) || (!isDotsCode && bareDots.test(whole))
      || [gap, bareDots, keptPart, gapInComment].some((sign) => sign.test(remark));
  };
  const lines = own.split("\n").map((line) => line.trim()).filter((line) => line && line.length <= longestLine);
  return lines.find((line) => isGap(line) && !old.includes(line)) ?? "";
}
