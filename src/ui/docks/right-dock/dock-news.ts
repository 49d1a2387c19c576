import { markReviewsSeen, reviewsState } from "#plans/reviews/records/review-state.ts";
import { markPlansSeen, plansState } from "#plans/store/plan-store.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { bridgeNews, markBridgeNewsSeen } from "../bridge/bridge-news.ts";
import { dockState, type DockTab } from "./dock-state.ts";

interface News {
  service: Observable<{ unreadCount: number }>;
  markSeen: () => void;
}

const browserNews = observable({ unreadCount: 0 });

/** The agent would have shown its browser, but the owner had something else in front of him. */
export function noteBrowserNews(): void {
  browserNews.update({ unreadCount: 1 });
}

const newsByTab: { [Tab in DockTab]?: News } = {
  screen: { service: browserNews, markSeen: () => browserNews.update({ unreadCount: 0 }) },
  plans: { service: plansState, markSeen: markPlansSeen },
  reviews: { service: reviewsState, markSeen: markReviewsSeen },
  bridge: { service: bridgeNews, markSeen: markBridgeNewsSeen },
};
const all = Object.values(newsByTab);

/** What the owner has in front of him is no news. Gives back what ends that. */
export function followDockNews(): () => void {
  const stops = [dockState, frameLayout, ...all.map(({ service }) => service)].map((state) => state.subscribe(markShownSeen));
  return () => stops.forEach((stop) => stop());
}

function markShownSeen(): void {
  const shown = newsByTab[dockState.getState().tab];
  if (frameLayout.getState().dockMode !== "closed" && shown && shown.service.getState().unreadCount > 0) shown.markSeen();
}

/** How much the owner hasn't seen yet, by tab. */
export function useDockNews(): { [Tab in DockTab]?: number } {
  return {
    screen: useServiceState(browserNews, ({ unreadCount }) => unreadCount),
    plans: useServiceState(plansState, ({ unreadCount }) => unreadCount),
    reviews: useServiceState(reviewsState, ({ unreadCount }) => unreadCount),
    bridge: useServiceState(bridgeNews, ({ unreadCount }) => unreadCount),
  };
}
