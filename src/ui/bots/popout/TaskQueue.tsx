/*
 * Lets the owner put tasks off and later begin or remove them. The tasks live in the bridge plan's
 * backlog, not in this component: queue and begin change the backlog, and the list follows through
 * useQueuedTasks. Queuing also posts a message to the swarm board, and beginning sends the task's
 * title to the bot as a message.
 */
import { Play, Plus, X } from "lucide-react";
import { useState } from "react";
import { postSwarmMessage } from "#agent/browser/swarm-bus.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { projectOnScreen, shownProject } from "#projects/chats/project-on-screen.ts";
import { bridgePlan, enqueueFeatureIntoMasterPlanBacklog, queuedIn, queueOfBot, removeFromBacklog, type BacklogMilestone } from "#projects/coder/bridge-plan-state.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { sendFromBotWindow } from "./popout-turn.ts";

/** What was put off in the bot's window and isn't done yet, for the project on screen. */
export function useQueuedTasks(bot: BotRecord) {
  // Subscribes to the project as well as the plan, so switching projects changes the list even
  // when the plan stays the same.
  const projectId = useServiceState(shownProject, (project) => project?.id);
  return useServiceState(bridgePlan, (plan) => queueOfBot(plan, bot, projectId));
}

/** Puts off what isn't to be done right now, until the owner asks the bot for it. Coding programs hear of it with their next task. */
export function TaskQueue({ bot }: { bot: BotRecord }) {
  const tasks = useQueuedTasks(bot);
  const [text, setText] = useState("");

  // Spaces around the text are dropped, and text of nothing but spaces queues nothing.
  function queue() {
    const title = text.trim();
    if (!title) return;
    setText("");
    // The entry carries the bot and the project on screen at this moment, the two things
    // useQueuedTasks selects by. With no project open, projectId is undefined.
    enqueueFeatureIntoMasterPlanBacklog({
      featureTitle: title, acceptanceCriteria: [queuedIn(bot.name)], priority: "after_current_milestone", botId: bot.id,
      projectId: projectOnScreen()?.id,
    });
    postSwarmMessage({ fromAgent: bot.name, toAgent: "queue", content: `Queued task: "${title}"`, category: "backlog_queued" });
  }

  // The task leaves the backlog before its title is sent, so from then on it exists only as a
  // message to the bot, and a second click can't find it in the list.
  function begin({ id, title }: BacklogMilestone) {
    removeFromBacklog(id);
    void sendFromBotWindow(bot.name, title);
  }

  return (
    <div className="flex flex-col gap-2 p-3">
      <form
        className="flex gap-1"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the window.
          event.preventDefault();
          queue();
        }}
      >
        <TextInput value={text} onChange={setText} aria-label="A task for later" placeholder="A task for later" className="flex-1" />
        <IconButton icon={Plus} label="Queue it" type="submit" disabled={!text.trim()} />
      </form>
      <ul className="flex flex-col">
        {tasks.map((task) => (
          <li key={task.id} className="flex items-center gap-1 border-t border-line first:border-0">
            <span dir="auto" className="min-w-0 flex-1 py-1 break-words">{task.title}</span>
            <IconButton icon={Play} size="small" label={`Begin "${task.title}" now`} onClick={() => begin(task)} />
            <IconButton icon={X} size="small" label={`Remove "${task.title}"`} onClick={() => removeFromBacklog(task.id)} />
          </li>
        ))}
      </ul>
    </div>
  );
}
