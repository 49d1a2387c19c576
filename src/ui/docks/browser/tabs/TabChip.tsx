import { X } from "lucide-react";
import { useEffect, useRef, type ReactNode } from "react";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Tooltip } from "../../../kit/overlays/Tooltip.tsx";
import { AccountSign } from "./AccountSign.tsx";
import type { AccountBadge } from "./tab-texts.ts";

interface TabChipProps {
  name: string;
  /** All that is known of the tab. */
  details: string;
  isShown: boolean;
  /** Before the name. */
  sign?: ReactNode;
  /** Whose tab it is. */
  account?: AccountBadge | null;
  /** Behind the name, where no account is known. */
  company?: string;
  /** One more button, where there is room. */
  action?: ReactNode;
  closeLabel: string;
  onSelect: () => void;
  onClose: () => void;
}

/** A tab in the row of the docked browser. */
export function TabChip({ name, details, isShown, sign, account, company, action, closeLabel, onSelect, onClose }: TabChipProps) {
  const chip = useRef<HTMLLIElement>(null);
  useEffect(() => {
    const row = chip.current?.parentElement;
    if (!isShown || !row) return undefined;
    // It begins with the size that the row has now.
    const follow = new ResizeObserver(() => chip.current?.scrollIntoView({ block: "nearest", inline: "nearest" }));
    follow.observe(row);
    return () => follow.disconnect();
  }, [isShown]);

  return (
    <li
      ref={chip}
      data-quick-clicks
      className="group/tab @container flex max-w-56 min-w-28 flex-1 items-center rounded-control text-soft hover:bg-hover has-aria-[current]:bg-raised has-aria-[current]:font-medium has-aria-[current]:text-strong"
    >
      {sign}
      <Tooltip text={details}>
        <button
          type="button"
          aria-current={isShown ? "page" : undefined}
          onClick={onSelect}
          onAuxClick={(event) => {
            if (event.button === 1) onClose();
          }}
          className="flex h-control min-w-0 flex-1 items-center gap-1.5 rounded-control pl-2.5 text-left -outline-offset-2"
        >
          {account && <AccountSign {...account} />}
          {/* The name comes first: what has no room behind it goes to a second line, which nobody sees. */}
          <span className="flex h-lh min-w-0 flex-1 flex-wrap gap-x-2 overflow-hidden">
            <span className="max-w-full truncate">{name}</span>
            <span data-tone={account?.tone} className="min-w-0 flex-1 basis-14 truncate text-right text-label leading-[inherit] text-tone">
              {account?.text ?? company}
            </span>
          </span>
        </button>
      </Tooltip>
      {action && <span className="flex @max-[11rem]:hidden">{action}</span>}
      <span className="flex @max-[9rem]:not-group-hover/tab:not-group-focus-within/tab:not-group-has-aria-[current]/tab:hidden">
        <IconButton icon={X} label={closeLabel} size="small" onClick={onClose} />
      </span>
    </li>
  );
}
