/*
 * Picks one banner at most, in a fixed order: a question that holds up the computer's work, then
 * an unread answer, then what waits for a yes. The button of each leads to the tab where it can be
 * dealt with.
 */
import { chatStore } from "#conversation/session/chat-store.ts";
import { countWaiting, homeMission, waitingIn } from "#workbench/mission/phone/home-mission.ts";
import { frameLayout } from "../frame/frame-layout.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useBrowserAgent } from "../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Banner } from "../kit/layout/Banner.tsx";
import { useUnreadChats } from "./use-unread-chats.ts";

/** On the phone: what waits for the owner where he doesn't look at the moment. */
export function WaitingBanner() {
  const tab = useServiceState(frameLayout, ({ phoneTab }) => phoneTab);
  const isAsked = useBrowserAgent(({ pendingApproval }) => pendingApproval !== null);
  // All hooks run before the first return below, since React needs them in the same order on each
  // render.
  const home = useServiceState(homeMission);
  const count = countWaiting(home);
  const [answered] = useUnreadChats();
  if (isAsked && tab !== "chat") {
    return <Banner tone="waiting" action={<Button size="small" onClick={frameLayout.uncoverChat}>Look</Button>}>Your computer asks you something.</Banner>;
  }
  if (answered) {
    const show = () => {
      // The session is switched before the chat is uncovered, so the tab opens on the answered
      // chat and not on the former one.
      chatStore.setActiveSession(answered.id);
      frameLayout.uncoverChat();
    };
    return <Banner tone="waiting" action={<Button size="small" onClick={show}>Read</Button>}>{`“${answered.title}” has a new answer.`}</Banner>;
  }
  if (count === 0 || tab === "map") return null;
  const { plans: [plan], releases } = waitingIn(home);
  // A count of 3 gives “3 things wait for your yes.” With just one, a release gets its own
  // sentence, and otherwise the plan is named by its title.
  const what = count > 1 ? `${count} things wait for your yes.` : releases.length > 0 ? "Your app is tested, and waits for your yes." : `“${plan?.title ?? ""}” waits for your yes.`;
  return <Banner tone="waiting" action={<Button size="small" onClick={() => frameLayout.showPhoneTab("map")}>Look</Button>}>{what}</Banner>;
}
