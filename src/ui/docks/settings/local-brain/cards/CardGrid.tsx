import type { ReactNode } from "react";

/** As many cards side by side as the panel has room for. */
export function CardGrid({ children }: { children: ReactNode }) {
  return <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(260px,100%),1fr))] gap-2">{children}</ul>;
}
