import type { StepFrameOperations } from "#common/operations/step-frame-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { StepFrames } from "./step-frames.ts";

/** In pixels. */
const pictureWidth = 640;

interface PicturedPage {
  /** Null when the page gives none. */
  takeSmallPicture(maxWidth: number): Promise<Buffer | null>;
}

interface PicturedPages {
  areAvailable(): boolean;
  find(webContentsId: number): PicturedPage | undefined;
  findInRealChrome(windowId: string): PicturedPage | undefined;
}

export function stepFrameFamily(frames: StepFrames, pages: PicturedPages): OperationFamily {
  const operationsIn = (windowId: string): StepFrameOperations => ({
    async scrubberCaptureFrame(step) {
      const page = step.webContentsId ? pages.find(step.webContentsId) : pages.findInRealChrome(windowId);
      const picture = await page?.takeSmallPicture(pictureWidth);
      if (!picture) return { ok: false, error: "The page gave no picture." };
      frames.keep(step, picture);
      return { ok: true };
    },
    scrubberListFrames: async ({ chatId }) => ({ frames: frames.list(chatId) }),
  });
  return ({ id }) => (pages.areAvailable() ? operationsIn(id) : {});
}
