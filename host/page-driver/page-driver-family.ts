import type { PageDriverOperations } from "#common/operations/page-driver-operations.ts";
import type { OperationFamily, PageWindow } from "../operations/operation-family.ts";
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

/** The owner's own Chrome, as far as its tabs are held like docked views. */
interface DrivenChrome {
  find(webContentsId: number): DrivenView | undefined;
}

const noView = { ok: false, error: "This page is no longer open." } as const;

export function pageDriverFamily(views: PageDriverViews, chrome: DrivenChrome): OperationFamily {
  /** Pages that a step holds, each with the window that is to release it. */
  const holders = new Map<SendingHold, PageWindow>();
  return (window) => (views.isAvailable ? operationsOn(views, chrome, { window, holders }) : {});
}

function operationsOn(views: PageDriverViews, chrome: DrivenChrome, { window, holders }: { window: PageWindow; holders: Map<SendingHold, PageWindow> }): PageDriverOperations {
  // Some steps open the first tab.
  const withoutPage = new SendingHold({ addressOf: () => "", hasLink: async () => false, hasPicture: async () => false }, undefined);
  window.onClosed(() => {
    // The owner's own Chrome lives on, and nobody would answer to what he does there.
    for (const [sending, holder] of holders) if (holder === window) {
      holders.delete(sending);
      sending.release();
    }
    withoutPage.close();
  });
  const findPage = (id: number) => (id < 0 ? chrome : views).find(id);
  const holdOf = (id: number) => (id === 0 ? withoutPage : findPage(id)?.hands.sending);
  const holdOfStep = (id: number) => {
    const sending = holdOf(id);
    // What the agent does in Chrome goes to the tab in front, whichever that is by now.
    if (!sending && id < 0) throw new Error(noView.error);
    return sending;
  };
  return {
    execInWebviewIsolated777: async ({ webContentsId, frame, script, timeoutMs }) => {
      const view = webContentsId === undefined ? views.lastShown() : findPage(webContentsId);
      return view?.hands.runScript({ world: "agent", script, timeoutMs }, frame) ?? noView;
    },
    nativeWebviewInput777: async ({ webContentsId, ...input }) => views.find(webContentsId)?.hands.perform(input) ?? noView,
    nativeCancelInput777: async ({ webContentsId }) => ({ cancelled: views.find(webContentsId)?.hands.cancelInput() ?? false }),
    browserWaitNetworkIdle: async ({ webContentsId, timeoutMs, quietWindowMs }) =>
      views.find(webContentsId)?.hands.waitNetworkIdle(timeoutMs, quietWindowMs) ?? { idle: true },
    pageKeepDrawn: async ({ webContentsId }) => findPage(webContentsId)?.hands.drawn.keep(),
    pageReadDrawn: async ({ webContentsId, scale }) => findPage(webContentsId)?.hands.drawn.read(scale) ?? [],
    pageHoldSending: async ({ webContentsId, isHeld, isWatched, isPress = false, ...occasion }) => {
      const sending = isHeld ? holdOfStep(webContentsId) : holdOf(webContentsId);
      if (sending && isHeld) holders.set(sending, window);
      else if (sending) holders.delete(sending);
      await (isHeld ? sending?.begin(occasion) : sending?.release(isWatched));
      return { hasSocket: sending?.hasSocket ?? false, hasOnlyCopy: isHeld && isPress && (await sending?.hasOnlyCopy()) === true };
    },
    pageKeptUnseen: async ({ webContentsId, verdict }) => (await holdOf(webContentsId)?.keptUnseen(verdict)) ?? [],
    pageSaidLeaving: async ({ webContentsId }) => findPage(webContentsId)?.hands.saidLeaving ?? "",
    pageNextSending: async ({ webContentsId }) => holdOf(webContentsId)?.next() ?? null,
    pageAnswerSending: async ({ webContentsId, isAllowed, ids }) => holdOf(webContentsId)?.answer(isAllowed, ids),
  };
}
