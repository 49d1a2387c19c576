/*
 * Turns the calls that a window makes about its docked pages into calls on the views behind them.
 * Nearly every operation carries the id of its page, looks the view up anew and hands on the rest
 * of the request. A page may close between two calls, so each one has to cope with finding no
 * view.
 */
import type { DockedViewOperations } from "#common/operations/docked-view-operations.ts";
import type { OperationFamily, PageWindow } from "../operations/operation-family.ts";
import type { DockedViews } from "./docked-views.ts";
import { missingBrowserHint } from "./missing-browser-hint.ts";

const closed = { ok: false, error: "This page is no longer open." } as const;

/** Without a browser on this machine only the status is offered. */
export function dockedViewFamily(views: DockedViews): OperationFamily {
  // Decided when a window gets its operations, and not again on each call.
  return (window) => (views.isAvailable ? viewOperations(views, window) : {
    dockedViewStatus: async () => ({ available: false, hint: missingBrowserHint() }),
  });
}

function viewOperations(views: DockedViews, window: PageWindow): DockedViewOperations {
  return {
    dockedViewStatus: async () => ({ available: true, hint: "" }),
    dockedViewOpen: (request) => views.open(window, request),
    dockedViewAdopt: async ({ webContentsId }) => views.adopt(window, webContentsId),
    dockedViewShow: async ({ webContentsId, ...showing }) => views.find(webContentsId)?.show(showing) ?? closed,
    // Without a view this resolves to undefined instead of the closed answer, as do input and the
    // dialogs.
    dockedViewPictureDrawn: async ({ webContentsId, picture }) => views.find(webContentsId)?.pictures.drawn(picture),
    dockedViewLoad: async ({ webContentsId, url }) => views.find(webContentsId)?.load(url) ?? closed,
    dockedViewHistory: async ({ webContentsId, step }) => views.find(webContentsId)?.travel(step) ?? closed,
    dockedViewInput: async ({ webContentsId, event, isMade }) => views.find(webContentsId)?.dispatch(event, isMade),
    dockedViewRunScript: async ({ webContentsId, ...request }) => views.find(webContentsId)?.hands.runScript(request) ?? closed,
    dockedViewCapture: async ({ webContentsId, format }) => views.find(webContentsId)?.capture(format) ?? closed,
    dockedViewKeepDialog: async ({ webContentsId }) => views.find(webContentsId)?.dialogs.keep(),
    dockedViewAnswerDialog: async ({ webContentsId, accept, promptText }) =>
      views.find(webContentsId)?.dialogs.answer(accept, promptText),
    dockedViewChooseFiles: async ({ webContentsId, files }) => views.find(webContentsId)?.fileChooser.choose(files) ?? closed,
    dockedViewDropFiles: async ({ webContentsId, ...drop }) => views.find(webContentsId)?.fileChooser.drop(drop) ?? closed,
    // Takes the bare id, not an object. The view may first leave its page and wait for answers
    // about what it sends, so this can take a while.
    nativeReleaseDetachedWebview: async (webContentsId) => views.find(webContentsId)?.close(),
  };
}
