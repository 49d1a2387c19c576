export interface LiveProgressStep {
  title: string;
  status: "pending" | "in_progress" | "done";
}

/** How far a reply is through the step list that the model wrote for it. */
export interface LiveProgress {
  label: string;
  completed: number;
  total: number;
  steps: LiveProgressStep[];
  startedAt: number;
}

/** What the model thought and called in one step. */
export interface ReasoningTimelineEntry {
  stepIndex: number;
  thinking?: string;
  focus?: string;
  toolSummaries?: string[];
  isDone: boolean;
}
