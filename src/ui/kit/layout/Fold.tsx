/*
 * Folds content away under a label with a native `details` element, which keeps the open state
 * itself and answers to click and keyboard. The arrow turns by the `group-open` class alone. The
 * children are mounted even while folded, so what they hold outlasts folding.
 */
import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";

/** Keeps out of sight what is rarely needed. */
export function Fold({ label, children }: { label: string; children: ReactNode }) {
  return (
    <details className="group">
      <summary className="flex min-h-control w-fit cursor-pointer list-none items-center gap-1 rounded-control pr-2 font-medium text-soft select-none hover:text-strong [&::-webkit-details-marker]:hidden">
        <ChevronRight aria-hidden className="transition-transform group-open:rotate-90" />
        {label}
      </summary>
      <div className="flex flex-col gap-4 pt-3">{children}</div>
    </details>
  );
}
