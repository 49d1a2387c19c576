import { whenIdle } from "#platform/windows/when-idle.ts";

/** Brings what was learned of sites and services, here and elsewhere. The screen doesn't wait for it. Gives back what ends that. */
export function startKnowledge(): () => void {
  let end: (() => void) | undefined;
  let isOver = false;
  const callOff = whenIdle(async () => {
    const { followExchange } = await import("./hive/follow-exchange.ts");
    if (!isOver) end = followExchange();
  });
  return () => {
    isOver = true;
    callOff();
    end?.();
  };
}
