import { Plus, X } from "lucide-react";
import { useState } from "react";
import { postSwarmMessage } from "#agent/browser/swarm-bus.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { bridgePlan, enqueueFeatureIntoMasterPlanBacklog, removeFromBacklog } from "#projects/coder/bridge-plan-state.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

const criterionOf = (botName: string) => `Queued in ${botName} workspace`;

/** What was put off in the bot's window and isn't done yet. */
export function useQueuedTasks({ id, name }: BotRecord) {
  // Earlier ones only have the name, which may change.
  return useServiceState(bridgePlan, ({ masterPlan }) => masterPlan.filter(({ status, botId, acceptanceCriteria }) =>
    status === "queued_backlog" && (botId ? botId === id : acceptanceCriteria[0] === criterionOf(name))));
}

/** Puts off what isn't to be done right now. Coding programs hear of it with their next task. */
export function TaskQueue({ bot }: { bot: BotRecord }) {
  const tasks = useQueuedTasks(bot);
  const [text, setText] = useState("");

  function queue() {
    const title = text.trim();
    if (!title) return;
    setText("");
    enqueueFeatureIntoMasterPlanBacklog({
      featureTitle: title, acceptanceCriteria: [criterionOf(bot.name)], priority: "after_current_milestone", botId: bot.id,
      projectId: projectOnScreen()?.id,
    });
    postSwarmMessage({ fromAgent: bot.name, toAgent: "queue", content: `Queued task: "${title}"`, category: "backlog_queued" });
  }

  return (
    <div className="flex flex-col gap-2 p-3">
      <form
        className="flex gap-1"
        onSubmit={(event) => {
          event.preventDefault();
          queue();
        }}
      >
        <TextInput value={text} onChange={setText} aria-label="A task for later" placeholder="A task for later" className="flex-1" />
        <IconButton icon={Plus} label="Queue it" type="submit" disabled={!text.trim()} />
      </form>
      <ul className="flex flex-col">
        {tasks.map(({ id, title }) => (
          <li key={id} className="flex items-center gap-1 border-t border-line first:border-0">
            <span dir="auto" className="min-w-0 flex-1 py-1 break-words">{title}</span>
            <IconButton icon={X} size="small" label={`Remove "${title}"`} onClick={() => removeFromBacklog(id)} />
          </li>
        ))}
      </ul>
    </div>
  );
}
