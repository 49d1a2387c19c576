import type { PageDriverOperations } from "#common/operations/page-driver-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { PageHands } from "./page-hands.ts";

interface DrivenView {
  readonly hands: PageHands;
}

export interface PageDriverViews {
  /** False where there is no browser to show views with. */
  readonly isAvailable: boolean;
  find(webContentsId: number): DrivenView | undefined;
  lastShown(): DrivenView | undefined;
}

const noView = { ok: false, error: "This page is no longer open." } as const;

export function pageDriverFamily(views: PageDriverViews): OperationFamily {
  const operations: PageDriverOperations = {
    execInWebviewIsolated777: async ({ webContentsId, frame, script, timeoutMs }) => {
      const view = webContentsId === undefined ? views.lastShown() : views.find(webContentsId);
      return view?.hands.runScript({ world: "agent", script, timeoutMs }, frame) ?? noView;
    },
    nativeWebviewInput777: async ({ webContentsId, ...input }) => views.find(webContentsId)?.hands.perform(input) ?? noView,
    nativeCancelInput777: async ({ webContentsId }) => ({ cancelled: views.find(webContentsId)?.hands.cancelInput() ?? false }),
    browserWaitNetworkIdle: async ({ webContentsId, timeoutMs, quietWindowMs }) =>
      views.find(webContentsId)?.hands.waitNetworkIdle(timeoutMs, quietWindowMs) ?? { idle: true },
    pageHoldSending: async ({ webContentsId, isHeld, isWatched }) => {
      const sending = views.find(webContentsId)?.hands.sending;
      await (isHeld ? sending?.begin() : sending?.release(isWatched));
      return { hasSocket: sending?.hasSocket ?? false };
    },
    pageNextSending: async ({ webContentsId }) => views.find(webContentsId)?.hands.sending.next() ?? null,
    pageAnswerSending: async ({ webContentsId, isAllowed, ids }) => views.find(webContentsId)?.hands.sending.answer(isAllowed, ids),
  };
  return () => (views.isAvailable ? operations : {});
}
