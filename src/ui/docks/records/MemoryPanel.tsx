import { Brain, Trash2 } from "lucide-react";
import { forgetMemory } from "#agent/browser/core/agent-memories.ts";
import type { AgentMemory } from "#agent/browser/core/autonomy-contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Panel } from "../../kit/layout/Panel.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

const calendar = new Intl.DateTimeFormat(undefined, { dateStyle: "medium" });

/** What the agent has noted for later, of all companies. */
export function MemoryPanel() {
  // Its state names only those that count for the company at work.
  const memories = useBrowserAgent(() => dockedBrowserAgent.memories);
  return (
    <Panel title="Memory">
      {memories.length === 0 && <EmptyState icon={Brain}>{`Ask ${BrandConfig.assistantName} to remember something, and it stands here.`}</EmptyState>}
      <ul className="flex flex-col">
        {memories.map((memory) => (
          <Memory key={memory.id} memory={memory} />
        ))}
      </ul>
    </Panel>
  );
}

function Memory({ memory }: { memory: AgentMemory }) {
  const { title, content, companyName, updatedAt } = memory;

  function forget() {
    const bringBack = forgetMemory(memory);
    showToast(`“${title}” is forgotten.`, { undo: bringBack });
  }

  return (
    <li className="flex items-start gap-2 border-b border-line py-2 last:border-0">
      <div className="min-w-0 flex-1 wrap-anywhere">
        <h3 className="font-medium">{title}</h3>
        <p className="whitespace-pre-wrap text-soft">{content}</p>
        <p className="pt-0.5 text-label text-soft">{[companyName, calendar.format(updatedAt)].filter(Boolean).join(" · ")}</p>
      </div>
      <IconButton icon={Trash2} label={`Forget ${title}`} size="small" onClick={forget} />
    </li>
  );
}
