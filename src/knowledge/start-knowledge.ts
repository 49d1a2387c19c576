import { whenIdle } from "#platform/windows/when-idle.ts";

/** Brings what was learned of sites and services, here and elsewhere. The screen doesn't wait for it. Gives back what ends that. */
export function startKnowledge(): () => void {
  let ends: (() => void)[] = [];
  let isOver = false;
  const callOff = whenIdle(async () => {
    const [{ followExchange }, { followForgetting }] = await Promise.all([import("./hive/follow-exchange.ts"), import("./forget-learned.ts")]);
    if (!isOver) ends = [followForgetting(), followExchange()];
  });
  return () => {
    isOver = true;
    callOff();
    ends.forEach((end) => end());
  };
}
