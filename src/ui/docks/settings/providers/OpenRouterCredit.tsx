import { useEffect, useState } from "react";
import { dollars } from "#common/text/dollars.ts";
import { fetchOpenRouterBalance } from "#models/metering/openrouter-balance.ts";

/** What the owner's account there still holds. Whether the key works at all, the test says. */
export function OpenRouterCredit({ apiKey }: { apiKey: string }) {
  const [remainingUsd, setRemainingUsd] = useState<number | null>(null);
  useEffect(() => {
    let isCurrent = true;
    void fetchOpenRouterBalance(apiKey).then((balance) => {
      if (isCurrent) setRemainingUsd(balance.ok ? balance.remainingUsd : null);
    });
    return () => {
      isCurrent = false;
    };
  }, [apiKey]);
  return remainingUsd === null ? null : <p className="text-soft tabular-nums">{`${dollars(remainingUsd)} of credit left`}</p>;
}
