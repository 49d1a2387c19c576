import type { TableSurroundings } from "./table-surroundings.ts";

interface Harvested {
  /** The table or list whose rows were read last. */
  table?: Element | undefined;
  /** What `surveyTable` has found around it. */
  surroundings?: TableSurroundings;
}

export const harvested: Harvested = {};
