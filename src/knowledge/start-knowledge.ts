import { startAddons } from "./addons/addon-registry.ts";
import { followExchange } from "./hive/follow-exchange.ts";

/** Each begins its work and gives back what ends it. */
const parts: readonly (() => () => void)[] = [startAddons, followExchange];

/** Brings what was learned of sites and services, here and elsewhere. Gives back what ends that. */
export function startKnowledge(): () => void {
  const stops = parts.map((start) => start());
  return () => stops.forEach((stop) => stop());
}
