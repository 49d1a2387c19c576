import type { PageDriverOperations } from "#common/operations/page-driver-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { PageHands } from "./page-hands.ts";
import { SendingHold } from "./sending/sending-hold.ts";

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
  return () => (views.isAvailable ? operationsOn(views) : {});
}

function operationsOn(views: PageDriverViews): PageDriverOperations {
  // Some steps open the first tab.
  const withoutPage = new SendingHold({ addressOf: () => "", hasLink: async () => false }, undefined);
  const holdOf = (webContentsId: number) => (webContentsId === 0 ? withoutPage : views.find(webContentsId)?.hands.sending);
  return {
    execInWebviewIsolated777: async ({ webContentsId, frame, script, timeoutMs }) => {
      const view = webContentsId === undefined ? views.lastShown() : views.find(webContentsId);
      return view?.hands.runScript({ world: "agent", script, timeoutMs }, frame) ?? noView;
    },
    nativeWebviewInput777: async ({ webContentsId, ...input }) => views.find(webContentsId)?.hands.perform(input) ?? noView,
    nativeCancelInput777: async ({ webContentsId }) => ({ cancelled: views.find(webContentsId)?.hands.cancelInput() ?? false }),
    browserWaitNetworkIdle: async ({ webContentsId, timeoutMs, quietWindowMs }) =>
      views.find(webContentsId)?.hands.waitNetworkIdle(timeoutMs, quietWindowMs) ?? { idle: true },
    pageHoldSending: async ({ webContentsId, isHeld, isWatched, ...occasion }) => {
      const sending = holdOf(webContentsId);
      await (isHeld ? sending?.begin(occasion) : sending?.release(isWatched));
      return { hasSocket: sending?.hasSocket ?? false };
    },
    pageNextSending: async ({ webContentsId }) => holdOf(webContentsId)?.next() ?? null,
    pageAnswerSending: async ({ webContentsId, isAllowed, ids }) => holdOf(webContentsId)?.answer(isAllowed, ids),
  };
}
