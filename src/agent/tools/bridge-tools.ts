import type { bridgeToolFacts } from "#common/tools/bridge-tools.ts";
import type { HandlersOf } from "./extended-tools.ts";

export const bridgeTools: HandlersOf<typeof bridgeToolFacts> = {};
