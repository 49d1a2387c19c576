import { observable, type Listener } from "#platform/state/observable.ts";
import { evaluateAutoResume, idleFloorMs, showsAuthInput, type HandoffProbe, type HandoffStage } from "./auto-resume.ts";

export interface HandoffSnapshot {
  readonly stage: HandoffStage;
  readonly reason: string | null;
  readonly enteredHumanAt: number | null;
  readonly settlingStartedAt: number | null;
  /** The page asks for something that only the owner can tell to be finished. */
  readonly waitingForExplicitHandback: boolean;
  readonly lastSystemIdleMs: number;
}

const agentActive: HandoffSnapshot = {
  stage: "AGENT_ACTIVE",
  reason: null,
  enteredHumanAt: null,
  settlingStartedAt: null,
  waitingForExplicitHandback: false,
  lastSystemIdleMs: 0,
};

/** What the owner did last may still be changing the page. */
export const settleMs = 1200;

/** The way of the browser from the agent to the owner and, through a pause for the page to settle, back. */
class HumanControlHandoff {
  #snapshot = agentActive;
  /** What the listeners know: a tick that only takes down the idle time isn't worth telling. */
  readonly #told = observable(agentActive);

  getSnapshot(): HandoffSnapshot {
    return this.#snapshot;
  }

  /** The same object until there is something to tell. */
  getState(): HandoffSnapshot {
    return this.#told.getState();
  }

  subscribe(listener: Listener<HandoffSnapshot>): () => void {
    return this.#told.subscribe(listener);
  }

  enterHumanControl(reason = "", now = Date.now()): HandoffSnapshot {
    return this.#tell({
      ...agentActive,
      stage: "HUMAN_CONTROL",
      reason: reason || "User took control of the browser",
      enteredHumanAt: now,
    });
  }

  /** Feeds in what the page shows and how long the owner's hands have been resting. */
  tickAutoResumeCheck(systemIdleMs: number, probe: HandoffProbe, now = Date.now()): HandoffSnapshot {
    const { stage, settlingStartedAt } = this.#snapshot;
    const ticked = { ...this.#snapshot, lastSystemIdleMs: systemIdleMs };
    if (stage === "HUMAN_CONTROL") {
      const { canAutoResume, nextStage, reason } = evaluateAutoResume({ stage, systemIdleMs, probe });
      const waiting = { ...ticked, waitingForExplicitHandback: showsAuthInput(probe) };
      return this.#tell(canAutoResume ? { ...waiting, stage: nextStage, reason, settlingStartedAt: now } : waiting);
    }
    const hasSettled = stage === "SETTLING" && now - (settlingStartedAt ?? 0) >= settleMs;
    if (hasSettled) return this.#tell({ ...agentActive, lastSystemIdleMs: systemIdleMs });
    this.#snapshot = ticked;
    return ticked;
  }

  /** The owner says that he is done. */
  handBackToAgent(now = Date.now()): HandoffSnapshot {
    return this.#tell({
      ...this.#snapshot,
      stage: "SETTLING",
      reason: 'User clicked "Done — Hand Back" — settling DOM before resuming.',
      settlingStartedAt: now,
      waitingForExplicitHandback: false,
      lastSystemIdleMs: idleFloorMs,
    });
  }

  completeSettlingImmediately(): HandoffSnapshot {
    return this.#tell({ ...agentActive });
  }

  #tell(snapshot: HandoffSnapshot): HandoffSnapshot {
    this.#snapshot = snapshot;
    this.#told.update(snapshot);
    return snapshot;
  }
}

export const humanControlHandoff = new HumanControlHandoff();
