import { contentsOf } from "#common/net/request-contents.ts";

/** Each text by itself, however deep it lies. */
export function leavesOf(value: unknown): string[] {
  if (typeof value === "object" && value !== null) return Object.values(value).flatMap(leavesOf);
  const inner = typeof value === "string" ? contentsOf(value) : value;
  return typeof inner === "object" && inner !== null ? leavesOf(inner) : [String(value).trim().toLowerCase()];
}
