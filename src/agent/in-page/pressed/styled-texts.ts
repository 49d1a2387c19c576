import { perReading } from "../reading.ts";

/** What a style sheet writes beside an element, which no text of the page holds. */
interface StyledText {
  before: string;
  after: string;
  /** Only as long as the mouse or the cursor stands there. */
  tip: string;
}

interface Rule {
  owners: string;
  part: "before" | "after";
  isTip: boolean;
  content: string;
}

const mostOwners = 300;
const passingStates = /:(?:hover|focus|focus-visible|focus-within|active)\b/g;
/** Those of one that has grown since are read anew. */
const rulesOf = new WeakMap<CSSStyleSheet, { count: number; rules: Rule[] }>();

export const styledTexts = perReading(() => {
  const texts = new Map<Element, StyledText>();
  for (const { owners, part, isTip, content } of [...document.styleSheets].flatMap(readSheet)) {
    for (const owner of findOwners(owners)) {
      const known = texts.get(owner) ?? { before: "", after: "", tip: "" };
      const written = isTip ? wordsIn(content, owner) : wordsIn(getComputedStyle(owner, `::${part}`).content, owner);
      texts.set(owner, { ...known, [isTip ? "tip" : part]: written });
    }
  }
  return texts;
});

function findOwners(selector: string): Element[] {
  try {
    return [...document.querySelectorAll(selector)].slice(0, mostOwners);
  } catch {
    return [];
  }
}

function readSheet(sheet: CSSStyleSheet): Rule[] {
  try {
    const known = rulesOf.get(sheet);
    const count = sheet.cssRules.length;
    if (known?.count === count) return known.rules;
    const rules = readRules(sheet.cssRules);
    rulesOf.set(sheet, { count, rules });
    return rules;
  } catch {
    // That of another site is closed to scripts.
    return [];
  }
}

function readRules(rules: CSSRuleList): Rule[] {
  return [...rules].flatMap((rule) => {
    if (!(rule instanceof CSSStyleRule)) return "cssRules" in rule ? readRules(rule.cssRules as CSSRuleList) : [];
    if (!/:(?:before|after)/.test(rule.selectorText)) return [];
    const { content } = rule.style;
    return /attr\(|\p{L}{2}/u.test(content) ? rule.selectorText.split(/,(?![^(]*\))/).flatMap((selector) => readSelector(selector, content)) : [];
  });
}

function readSelector(selector: string, content: string): Rule[] {
  const [, owners = "", part] = /^(.*?)::?(before|after)\s*$/.exec(selector.trim()) ?? [];
  const lasting = owners.replace(passingStates, "");
  return part ? [{ owners: lasting.replace(/(?<=^|[\s>+~])$/, "*"), part: part as Rule["part"], isTip: lasting !== owners, content }] : [];
}

/** Of `"from " attr(data-price)`. */
function wordsIn(content: string, owner: Element): string {
  // A picture is no text, though its address stands in quotation marks.
  const pieces = content.replace(/url\("(?:[^"\\]|\\.)*"\)/g, "").matchAll(/"((?:[^"\\]|\\.)*)"|attr\(\s*([\w-]+)[^)]*\)/g);
  const words = Array.from(pieces, ([, text, name]) => text ?? owner.getAttribute(name ?? "") ?? "").join("");
  return /\p{L}{2}/u.test(words) ? words : "";
}
