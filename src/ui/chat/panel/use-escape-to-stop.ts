import { useEffect, useEffectEvent, type RefObject } from "react";
import { laterAgent } from "../../kit/later-agent.ts";

/** Escape stops what runs, unless it means something else where the focus is. */
export function useEscapeToStop(panel: RefObject<HTMLElement | null>, isBusy: boolean, onStop: () => void): void {
  const stop = useEffectEvent(onStop);
  useEffect(() => {
    if (!isBusy) return;
    const onKeyDown = (event: KeyboardEvent) => {
      const { target } = event;
      if (event.key !== "Escape" || event.isComposing || !(target instanceof Element)) return;
      // It is a "No" to what the owner is asked.
      if (event.defaultPrevented || laterAgent.now?.pendingApproval) return;
      const isHere = target === document.body || panel.current?.contains(target);
      // Behind an open dialog all else is hidden, and the key is the dialog's.
      if (!isHere || panel.current?.closest("[inert], [aria-hidden='true']") || target.closest("[role='alertdialog']")) return;
      event.preventDefault();
      stop();
    };
    // Ahead of a tooltip, which would take the key for itself.
    addEventListener("keydown", onKeyDown, { capture: true });
    return () => removeEventListener("keydown", onKeyDown, { capture: true });
  }, [panel, isBusy]);
}
