import { observable, type Observable } from "#platform/state/observable.ts";
import type { Tone } from "../tone.ts";

export interface Toast {
  id: number;
  text: string;
  tone: Tone;
  undo?: () => void;
  /** What the button says, where "Undo" doesn't tell it. */
  undoLabel?: string | undefined;
}

const atOnce = 3;
let lastId = 0;
const shown = observable<readonly Toast[]>([]);
export const toasts: Observable<readonly Toast[]> = shown;

/** Tells the owner in one sentence what just happened. With `undo`, the toast offers to take it back. */
export function showToast(text: string, options: Partial<Omit<Toast, "id" | "text">> = {}): void {
  const toast: Toast = { tone: "neutral", ...options, id: ++lastId, text };
  // The same news again replaces the old toast, and its time begins anew.
  shown.update((current) => [...current.filter((other) => other.text !== text), toast].slice(-atOnce));
}

export function removeToast(id: number): void {
  shown.update((current) => current.filter((toast) => toast.id !== id));
}
