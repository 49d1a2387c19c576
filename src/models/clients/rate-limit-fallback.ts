export interface RateLimitFallbackDecision {
  action: "route_local_ollama" | "allow_opted_in_hosted_fallback" | "halt_and_notify_user";
  /** For the owner. */
  reason: string;
  /** Nothing is spent at a hosted provider. */
  zeroCost: boolean;
  /** The local model that goes on. */
  targetModel?: string;
}

interface RateLimitFacts {
  localOllamaAvailable: boolean;
  localOllamaModelId: string;
  maxPaidFallbacksPerSession?: number;
  allowPaid429HostedFallback: boolean;
  paidFallbackCountThisSession: number;
}

/** What follows when a hosted model has had enough for now. Nothing more is spent unless the owner agreed to it. */
export function decideRateLimitFallback(facts: RateLimitFacts): RateLimitFallbackDecision {
  if (facts.localOllamaAvailable) {
    return {
      action: "route_local_ollama",
      reason: "HTTP 429 intercepted — routing seamlessly to Local Ollama ($0.00 / 0 credits).",
      zeroCost: true,
      targetModel: facts.localOllamaModelId || "qwen2.5-coder:7b",
    };
  }
  const cap = Math.max(1, facts.maxPaidFallbacksPerSession ?? 3);
  const count = facts.paidFallbackCountThisSession;
  if (facts.allowPaid429HostedFallback && count < cap) {
    return {
      action: "allow_opted_in_hosted_fallback",
      reason: `User opted into hosted 429 fallback (${count + 1}/${cap} this session).`,
      zeroCost: false,
    };
  }
  return {
    action: "halt_and_notify_user",
    reason: "Blocked silent paid hosted fallback on HTTP 429 (Local Ollama offline and paid fallback not opted in or session cap reached).",
    zeroCost: true,
  };
}
