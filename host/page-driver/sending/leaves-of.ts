import { contentsOf } from "#common/net/request-contents.ts";

/** Each text by itself, however deep it lies. */
export function textsOf(value: unknown): string[] {
  if (typeof value === "object" && value !== null) return Object.values(value).flatMap(textsOf);
  const inner = typeof value === "string" ? contentsOf(value) : value;
  return typeof inner === "object" && inner !== null ? textsOf(inner) : [String(value).trim()];
}

/** The same for whoever compares them. */
export function leavesOf(value: unknown): string[] {
  return textsOf(value).map((text) => text.toLowerCase());
}
