import type { directorToolFacts } from "#common/tools/director-tools.ts";
import type { HandlersOf } from "./extended-tools.ts";

export const directorTools: HandlersOf<typeof directorToolFacts> = {};
