import type { TableSurroundings } from "./table-surroundings.ts";

interface Harvested {
  /** The table or list whose rows were read last. */
  table?: Element | undefined;
  /** What `surveyTable` has found around it. */
  surroundings?: TableSurroundings;
  /** The place of the control that turns to the next page, among all in its pager, where it has no name. */
  onward?: { place: number; count: number } | undefined;
}

export const harvested: Harvested = {};
