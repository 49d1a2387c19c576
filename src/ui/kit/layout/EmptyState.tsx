/*
 * Fills a place that has nothing to show with an icon, a sentence and perhaps a button, in the
 * middle of a flex parent.
 */
import type { LucideIcon } from "lucide-react";
import type { ReactNode } from "react";

interface EmptyStateProps {
  /**
   * The component, not an element. It is renamed `Icon` below, since JSX takes a lower-case tag
   * for an HTML element.
   */
  icon: LucideIcon;
  /** One sentence that says what to do next. */
  children: string;
  /** One button. */
  action?: ReactNode;
}

export function EmptyState({ icon: Icon, children, action }: EmptyStateProps) {
  return (
    <div className="m-auto flex max-w-72 flex-col items-center gap-3 p-6 text-center text-balance text-soft">
      <Icon aria-hidden strokeWidth={1.25} className="size-6 text-faint" />
      <p>{children}</p>
      {action}
    </div>
  );
}
