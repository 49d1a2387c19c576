import { X } from "lucide-react";
import type { ReactNode } from "react";
import { IconButton } from "../controls/IconButton.tsx";
import { StatusDot } from "../signs/StatusDot.tsx";
import type { Tone } from "../tone.ts";

interface BannerProps {
  tone: Tone;
  children: string;
  /** One small button. */
  action?: ReactNode;
  onDismiss?: () => void;
}

/** One line above a pane's content for what the owner should know while it lasts. */
export function Banner({ tone, children, action, onDismiss }: BannerProps) {
  return (
    <div data-tone={tone} className="flex min-h-9 items-center gap-2 border-b border-tone/25 bg-tone/8 py-0.5 pr-1.5 pl-3">
      <StatusDot />
      <output className="min-w-0 flex-1 py-1">{children}</output>
      {action}
      {onDismiss && <IconButton icon={X} label="Dismiss" size="small" onClick={onDismiss} />}
    </div>
  );
}
