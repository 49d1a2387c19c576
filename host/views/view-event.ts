import type { DockedViewEvent } from "#common/operations/docked-view-operations.ts";

type WithoutView<Event> = Event extends unknown ? Omit<Event, "webContentsId"> : never;

/** What a view tells its window, before the view's own number is put to it. */
export type ViewEvent = WithoutView<DockedViewEvent>;
export type TellEvent = (event: ViewEvent) => void;
