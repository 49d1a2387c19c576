import { useCallback, useRef, useSyncExternalStore } from "react";
import type { Observable } from "#platform/state/observable.ts";

/**
 * What a screen shows of a service. It draws again only when the selected part changes; a list or
 * record that the selector builds anew counts as changed when one of its members is another.
 */
export function useServiceState<State>(service: Observable<State>): State;
export function useServiceState<State, Part>(service: Observable<State>, select: (state: State) => Part): Part;
export function useServiceState<State>(service: Observable<State>, select: (state: State) => unknown = (state) => state) {
  const shown = useRef<unknown>(undefined);
  const subscribe = useCallback((redraw: () => void) => service.subscribe(redraw), [service]);
  return useSyncExternalStore(subscribe, () => {
    const part = select(service.getState());
    if (!hasSameMembers(shown.current, part)) shown.current = part;
    return shown.current;
  });
}

function hasSameMembers(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true;
  if (!isPlain(a) || !isPlain(b) || Array.isArray(a) !== Array.isArray(b)) return false;
  const names = Object.keys(a);
  return names.length === Object.keys(b).length && names.every((name) => name in b && Object.is(a[name], b[name]));
}

/** Lists and plain records: the members of a Map, Set or Date can't be compared by name. */
function isPlain(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  return Array.isArray(value) || Object.getPrototypeOf(value) === Object.prototype;
}
