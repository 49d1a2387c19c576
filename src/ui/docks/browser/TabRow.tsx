/*
 * Draws the browser's tabs as a row that scrolls sideways. It keeps no choice of its own: the
 * parent says which tab is shown and where the agent works, and hears of clicks through `onSelect`
 * and `onClose`. The shown tab is marked by `aria-current`, on which its styling depends too. The
 * agent's tab gets a sign only while another one is shown.
 */
import { Bot, X } from "lucide-react";
import { useEffect, useRef } from "react";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";

interface TabRowProps {
  tabs: readonly AgentTab[];
  shownId: string;
  /** Where the agent works, which may be another one. */
  agentsId: string;
  onSelect: (id: string) => void;
  onClose: (id: string) => void;
}

/**
 * Company names appear once the tabs hold more than one distinct value, and a tab without a name
 * counts as a value too. One tab of "Oak" and one without a company make two, so the Oak tab shows
 * its name.
 */
export function TabRow({ tabs, shownId, agentsId, onSelect, onClose }: TabRowProps) {
  // Just the item of the shown tab receives this ref, so it moves along with `shownId`.
  const shown = useRef<HTMLLIElement>(null);
  // React sets refs before it runs effects, so this is already the newly shown tab. "nearest"
  // leaves the row still if the tab is in view.
  useEffect(() => void shown.current?.scrollIntoView({ block: "nearest", inline: "nearest" }), [shownId]);

  // The same site may be open for each company, and looks the same.
  const isShared = new Set(tabs.map(({ companyName }) => companyName)).size > 1;

  return (
    <ul aria-label="Tabs" className="flex shrink-0 scrollbar-none gap-1 overflow-x-auto border-b border-line px-2 py-1">
      {tabs.map(({ id, title, url, companyName }) => {
        // `||` also passes over empty strings: a page without a title goes by its address, and one
        // without either is "New tab".
        const name = title || url || "New tab";
        return (
          <li
            key={id}
            ref={id === shownId ? shown : null}
            className="flex max-w-52 min-w-24 flex-1 items-center rounded-control text-soft hover:bg-hover has-aria-[current]:bg-raised has-aria-[current]:text-strong"
          >
            {id === agentsId && id !== shownId && (
              <Bot aria-label="The agent works here" className="ml-2 size-3.5 shrink-0" />
            )}
            <button
              type="button"
              title={isShared && companyName ? `${name} (${companyName})` : name}
              aria-current={id === shownId ? "page" : undefined}
              onClick={() => onSelect(id)}
              className="h-control min-w-0 flex-1 truncate pl-2.5 text-left"
            >
              {isShared && companyName && <span className="mr-1.5 text-faint">{companyName}</span>}
              {name}
            </button>
            <IconButton icon={X} label={`Close ${name}`} size="small" onClick={() => onClose(id)} />
          </li>
        );
      })}
    </ul>
  );
}
