import { chatStore } from "#conversation/session/chat-store.ts";
import { withoutInventedResults } from "#conversation/protocol/read-reply.ts";
import { parseAssistantStream } from "#conversation/reply/assistant-stream.ts";
import type { TurnRun } from "../turn-run.ts";
import { joinTexts, shownText } from "./shown-text.ts";
import { speakReply } from "./speak-reply.ts";

/** A picture for the eye: writing more often only costs time. */
const frameMs = 33;

/** Writes the reply of one step into the turn's message while it streams in. */
export class ReplyStream {
  readonly #run: TurnRun;
  #text = "";
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(run: TurnRun) {
    this.#run = run;
  }

  readonly add = (delta: string): void => {
    this.#text += delta;
    this.#timer ??= setTimeout(() => this.#show(), frameMs);
  };

  /** Stands there until the first words come. */
  readonly tellOfLoading = (): void => {
    if (this.#run.isStopped) return;
    chatStore.patchMessage(this.#run.sessionId, this.#run.replyId, {
      liveStepStatus: "Loading the model. This can take up to 3 minutes.",
    });
  };

  /** Nothing is written after this. */
  end(): void {
    clearTimeout(this.#timer);
    if (this.#text) this.#show({ isWhole: true });
  }

  #show({ isWhole = false } = {}): void {
    this.#timer = undefined;
    if (this.#run.isStopped) return;
    const text = withoutInventedResults(this.#text);
    const said = shownText(text);
    const { reasoningTimeline, liveProgress } = parseAssistantStream(text, this.#run.startedAt);
    chatStore.patchMessage(this.#run.sessionId, this.#run.replyId, {
      // What is in doubt stays only until there is something better.
      content: this.#run.doubt ? said || this.#run.answer : joinTexts(this.#run.answer, said),
      liveStepStatus: this.#status(text),
      reasoningTimeline: [
        ...this.#run.timeline,
        ...reasoningTimeline.map((entry) => ({ ...entry, stepIndex: this.#run.step })),
      ],
      ...(liveProgress && { liveProgress }),
    });
    // Later replies report to the model itself.
    if (this.#run.step <= this.#run.firstReplyStep) speakReply(this.#run, text, isWhole);
  }

  #status(text: string): string | undefined {
    const planAt = text.lastIndexOf("<vyra_plan");
    if (planAt > text.lastIndexOf("</vyra_plan")) return `Writing the plan · ${Math.ceil((text.length - planAt) / 1000)} KB`;
    const { step, stepPrefix } = this.#run;
    if (text.includes("<vyra_action>") || /"tool"\s*:\s*"/.test(text)) return `${stepPrefix}Step ${step}: Running action...`;
    return stepPrefix ? `${stepPrefix}Step ${step}: Mapping workflow...` : undefined;
  }
}
