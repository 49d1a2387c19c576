import { stepInWords } from "#common/tools/step-in-words.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { laterPart } from "#platform/later-part.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { useChatBot } from "../../frame/use-chat-bot.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useLaterAgent } from "../../kit/later-agent.ts";
import { StatusLine } from "../../kit/layout/StatusLine.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";

const handoff = laterPart(() => import("#agent/browser/handoff/human-control-handoff.ts"));

/** What happens at this moment, under a reply that is still being written; `number` counts a step with those that are done. */
export function StepLine({ message: { liveStepStatus, liveProgress, content }, number }: { message: ChatMessage; number: number }) {
  const isHeld = useLaterAgent(({ isStepHeld }) => isStepHeld, false);
  const name = useChatBot()?.name ?? BrandConfig.assistantName;
  const doing = useLaterAgent(({ isAgentActing, agentStatusText }) => (isAgentActing ? agentStatusText : ""), "");
  const [, helper = "", shown = ""] = /^(\[🎓[^\]]*\] )?(.*)$/su.exec(liveStepStatus ?? "") ?? [];
  // The dock, where the browser is handed back as well, may be closed.
  if (isHeld && shown.startsWith("Step ")) {
    return (
      <div className="flex h-control-small items-center gap-2 text-control">
        <StatusLine tone="waiting">{`${name} waits for the browser.`}</StatusLine>
        <Button size="small" onClick={() => handoff.use(({ humanControlHandoff }) => humanControlHandoff.handBackToAgent())}>
          Hand it back
        </Button>
      </div>
    );
  }
  // The progress above tells the steps; without them, its label is a thought that the text leaves behind.
  const thought = liveProgress?.total === 0 ? liveProgress.label : undefined;
  const [, label = ""] = /^Step \d+: (.*)$/s.exec(shown) ?? [];
  const step = label ? `Step ${number}: ${doing || stepInWords(label, false)}` : shown || undefined;
  const status = step ?? (content ? "Writing" : thought) ?? "Thinking";
  return (
    <div className="flex h-control-small items-center gap-2 text-control text-soft">
      <Spinner />
      <output className="min-w-0 truncate">{helper + status}</output>
    </div>
  );
}
