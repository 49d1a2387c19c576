/** How the messages begin that the agent loop and other helpers write in the owner's name. */
const loopMessageStarts = [
  "[VIRTUAL SCREEN OBSERVATION", "[FAST BATCH EXECUTED", "[⚠️ SYSTEM", "[⚡ SYSTEM", "[SYSTEM HARNESS", "[AUTOPILOT BATCH CONTINUATION]",
];
const loopMessageId = /_obs$|_(?:retry|chk|gate)_obs/;

/** What the owner asked for last, in his own words; "" for nothing. */
export function findLastGenuineUserGoal(messages: readonly { id: string; role: string; content: string }[] = []): string {
  const goal = messages.findLast(({ id, role, content }) => {
    const text = content.trim();
    return role === "user" && text !== "" && !loopMessageId.test(id) && !loopMessageStarts.some((start) => text.startsWith(start));
  });
  return goal?.content.trim() ?? "";
}

interface FinishRejection {
  rejected: boolean;
  rejectionReason: string;
  /** Markdown for the chat. */
  honestFailureMessage: string;
}

const rejection = /\[🚫 FINISH_TASK BLOCKED|\[🔍 SURGICAL PRE-COMMIT CODE AUDIT CAUGHT REGRESSIONS|^❌\s*Cannot finish/iu;

/** Whether the model's claim to be done was refused, and what the owner reads in its place. */
export function interpretFinishTaskRejection({ observation }: { observation: string }): FinishRejection {
  const text = observation.trim();
  if (!rejection.test(text)) return { rejected: false, rejectionReason: "", honestFailureMessage: "" };
  const [head = ""] = text.split("\n", 1);
  const rejectionReason = head.replace(/^\[🚫 FINISH_TASK BLOCKED[^:]*:\s*/u, "").trim();
  const honestFailureMessage = [
    "### ⚠️ Task Incomplete / Verification Blocked",
    `- **Completion check rejected:** ${rejectionReason}`,
    "- **Next step:** Check the live docked browser or permissions (or resolve the error above) before trying again.",
  ].join("\n");
  return { rejected: true, rejectionReason, honestFailureMessage };
}
