import type { FoundToken } from "./inline-tokens.ts";

/** Between `\(…\)`, `\[ … \]`, `$$…$$` or `$…$`. Brackets and dollars of other texts have a backslash or a letter before them. */
const formula = new RegExp(
  [
    String.raw`(?<![\p{L}\p{N}])\\\(((?:[^\\\n]|\\[^()[\]])+)\\\)`,
    String.raw`\\\[\s((?:[^\\]|\\[^()[\]])+)\s\\\]`,
    String.raw`\$\$((?:[^$\\]|\\[^])+)\$\$`,
    String.raw`(?<![\p{L}\p{N}$\\])\$(?!\s)((?:[^$\\\n]|\\.)+)(?<!\s)\$(?![\p{L}\p{N}$])`,
  ].join("|"),
  "yu",
);
/** A command or a power, an equation, or variables of one letter: no price and no name is any of these. */
const looksLikeFormula = /\\[a-z]|\^|^\s*\(?[a-z][^]*[=<>]|^\s*\(?[a-z](?:[^a-z]+[a-z])*[^a-z]*$/i;

const signs = new Map(
  (
    "alpha α beta β gamma γ delta δ epsilon ε varepsilon ε zeta ζ eta η theta θ iota ι kappa κ lambda λ mu μ nu ν xi ξ pi π rho ρ sigma σ tau τ phi φ "
    + "varphi φ chi χ psi ψ omega ω Gamma Γ Delta Δ Theta Θ Lambda Λ Xi Ξ Pi Π Sigma Σ Phi Φ Psi Ψ Omega Ω "
    + "times × cdot · div ÷ pm ± le ≤ leq ≤ ge ≥ geq ≥ ne ≠ neq ≠ approx ≈ equiv ≡ sim ∼ propto ∝ infty ∞ sum ∑ prod ∏ int ∫ partial ∂ nabla ∇ "
    + "in ∈ notin ∉ subset ⊂ cup ∪ cap ∩ forall ∀ exists ∃ to → rightarrow → Rightarrow ⇒ implies ⇒ iff ⇔ ldots … dots … cdots … circ ° "
    + "sin sin cos cos tan tan log log ln ln exp exp lim lim max max min min"
  ).split(" ").flatMap((name, index, words): [string, string][] => (index % 2 === 0 ? [[name, words[index + 1] ?? ""]] : [])),
);

const plain = "0123456789+-=()abcdefghijklmnoprstuvwxyz";
const raised = [..."⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ᵃᵇᶜᵈᵉᶠᵍʰⁱʲᵏˡᵐⁿᵒᵖʳˢᵗᵘᵛʷˣʸᶻ"];
const lowered = [..."₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎ₐ   ₑ  ₕᵢⱼₖₗₘₙₒₚᵣₛₜᵤᵥ ₓ  "];
/** What needs no brackets under a root or beside the line of a fraction. */
const single = /^(?:[\d.,]+|\p{L}+|\([^()]*\))[\p{Lm}\p{No}⁺⁻₊₋]*$/u;

export function readFormula(text: string, at: number): FoundToken | null {
  formula.lastIndex = at;
  const [whole, ...insides] = formula.exec(text) ?? [];
  const source = insides.find((inside) => inside !== undefined);
  if (!whole || !source || !looksLikeFormula.test(source)) return null;
  const shown = formulaText(source);
  return shown === null ? null : { token: { kind: "text", text: shown }, end: at + whole.length };
}

/** A formula as one line of text; null where that can't hold it. */
function formulaText(source: string): string | null {
  let text = source
    .replace(/\\(?:left|right|displaystyle)(?![a-z])|\\[,;:! ]|\\q?quad(?![a-z])/gi, " ")
    .replace(/\\([a-z]+)/gi, (command, name: string) => signs.get(name) ?? command);
  // From the innermost brackets outwards.
  for (let last = ""; last !== text;) {
    last = text;
    text = text
      .replace(/([_^])(?:(\p{N}+|\p{L}(?![\p{L}\p{N}]))|\{([^{}]*)\})/gu, (_, mark: "^" | "_", one?: string, several?: string) => script(mark, one ?? several ?? ""))
      .replace(/\\(?:text|mathrm|mathbf|mathit|operatorname)\s*\{([^{}]*)\}/g, "$1")
      .replace(/\\[dt]?frac\s*\{([^{}]*)\}\s*\{([^{}]*)\}/g, (_, above: string, below: string) => `${grouped(above)}/${grouped(below)}`)
      .replace(/\\sqrt\s*\{([^{}]*)\}/g, (_, inside: string) => `√${grouped(inside)}`);
  }
  text = text.replace(/\\([%$#&_])/g, "$1");
  return /[\\{}]/.test(text) ? null : text.replace(/\s+/g, " ").trim();
}

export function script(mark: "^" | "_", text: string): string {
  const letters = mark === "^" ? raised : lowered;
  const small = [...text.replace(/\s/g, "")].map((letter) => letters[plain.indexOf(letter)]?.trim());
  if (small.every(Boolean)) return small.join("");
  return text.length > 1 ? `${mark}(${text})` : mark + text;
}

function grouped(text: string): string {
  return single.test(text.trim()) ? text.trim() : `(${text.trim()})`;
}
