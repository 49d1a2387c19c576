/*
 * Turns a plan's length and a list of seats into dollars before anybody is asked. Each seat is
 * priced by its backend and model id, and from two seats on a further call is added for the seat
 * that findSynthesizer picks. writeExecutiveBrief picks by the same function, so a change to it
 * moves both the forecast and the choice made after the reviews.
 */
import type { CouncilBackend, CouncilTarget } from "../council-types.ts";

interface CouncilCost {
  /** By the id of the seat. */
  perLegUsd: Record<string, number>;
  /** For the call that sums the reviews up. */
  synthesizerUsd: number;
  totalUsd: number;
  summaryLine: string;
}

/** Dollars for a million tokens, in and out. */
const prices: readonly [RegExp, number, number][] = [
  [/gemini-4-argon/, 2, 10],
  [/gemini-3\.8-flash/, 0.75, 3.75],
  [/gemini-3\.[51]-flash-lite/, 0.3, 2.5],
  [/claude/, 3, 15],
];
/**
 * Shaped like a row of the table, with null for the pattern, so that priceOf can take either apart
 * in the same way.
 */
const usualPrice = [null, 1.5, 6] as const;
const freeBackends = new Set<CouncilBackend>(["local_ollama", "lan_ollama", "self_hosted_openai", "web_ai", "mcp_bridge"]);

/** What a run will cost, judged by the plan's length alone. */
export function estimateCouncilCost({ planChars, targets }: { planChars: number; targets: readonly CouncilTarget[] }): CouncilCost {
  // 3,600 characters make 1,000 tokens, and 2,500 come on top: 3,500.
  const inputTokens = Math.max(1200, Math.round(planChars / 3.6) + 2500);
  const legs = targets.map((target) => ({ ...target, usd: priceOf(target, inputTokens, 1400) }));
  const synthesizer = targets.length < 2 ? undefined : findSynthesizer(targets);
  const synthesizerUsd = synthesizer ? priceOf(synthesizer, 2400, 1000) : 0;
  const inWords = (usd: number) => (usd === 0 ? "($0)" : `(~$${usd.toFixed(3)})`);
  return {
    perLegUsd: Object.fromEntries(legs.map(({ id, usd }) => [id, usd])),
    synthesizerUsd,
    totalUsd: toFourDecimals(legs.reduce((sum, { usd }) => sum + usd, synthesizerUsd)),
    summaryLine: [...legs.map(({ label, usd }) => `${label} ${inWords(usd)}`), ...(synthesizer ? [`Synth ${inWords(synthesizerUsd)}`] : [])].join(" + "),
  };
}

/** The reviewer who takes in most sums the reviews up. */
export function findSynthesizer(targets: readonly CouncilTarget[]): CouncilTarget | undefined {
  const contextOf = ({ contextWindowTokens = 32_000 }: CouncilTarget) => contextWindowTokens;
  // Sorting a copy leaves the caller's order alone. Of two equal windows the earlier seat wins,
  // and an empty list gives undefined.
  return targets.toSorted((one, other) => contextOf(other) - contextOf(one))[0];
}

function priceOf({ backend, modelId }: CouncilTarget, inputTokens: number, outputTokens: number): number {
  const [, input, output] = prices.find(([pattern]) => pattern.test(modelId.toLowerCase())) ?? usualPrice;
  // The backend outweighs the model: a free one costs nothing, whatever price its id matched.
  return freeBackends.has(backend) ? 0 : toFourDecimals((inputTokens * input + outputTokens * output) / 1_000_000);
}

function toFourDecimals(usd: number): number {
  return Math.round(usd * 10_000) / 10_000;
}
