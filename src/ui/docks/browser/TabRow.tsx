import { Bot, X } from "lucide-react";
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

export function TabRow({ tabs, shownId, agentsId, onSelect, onClose }: TabRowProps) {
  return (
    <ul aria-label="Tabs" className="flex shrink-0 scrollbar-none gap-1 overflow-x-auto border-b border-line px-2 py-1">
      {tabs.map(({ id, title, url }) => {
        const name = title || url || "New tab";
        return (
          <li
            key={id}
            className="flex max-w-52 min-w-24 flex-1 items-center rounded-control text-soft hover:bg-hover has-aria-[current]:bg-raised has-aria-[current]:text-strong"
          >
            {id === agentsId && id !== shownId && (
              <Bot aria-label="The agent works here" className="ml-2 size-3.5 shrink-0" />
            )}
            <button
              type="button"
              title={name}
              aria-current={id === shownId ? "page" : undefined}
              onClick={() => onSelect(id)}
              className="h-control min-w-0 flex-1 truncate pl-2.5 text-left"
            >
              {name}
            </button>
            <IconButton icon={X} label={`Close ${name}`} size="small" onClick={() => onClose(id)} />
          </li>
        );
      })}
    </ul>
  );
}
