import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const stepSchema = z.object({
  chatId: z.string().min(1),
  /** 0 is the tab in front in the owner's Chrome. */
  webContentsId: z.number().int().nonnegative(),
  actionType: z.string(),
  summary: z.string(),
  url: z.string(),
});
const chatSchema = z.object({ chatId: z.string().min(1) });

export type PicturedStep = z.infer<typeof stepSchema>;

/** What a page looked like after a step of the agent. */
export interface StepFrame extends Pick<PicturedStep, "actionType" | "summary" | "url"> {
  id: string;
  timestamp: number;
  /** The picture's address at the host. */
  address: string;
}

/** The host keeps small pictures of the agent's last steps in each chat. */
export interface StepFrameOperations {
  scrubberCaptureFrame(step: PicturedStep): Promise<Outcome>;
  /** Oldest first. */
  scrubberListFrames(request: z.infer<typeof chatSchema>): Promise<{ frames: StepFrame[] }>;
}

export const stepFrameArguments: ArgumentSchemas<StepFrameOperations> = {
  scrubberCaptureFrame: z.tuple([stepSchema]),
  scrubberListFrames: z.tuple([chatSchema]),
};

export const stepFramePath = "/step-frame";
