import { reasonOf } from "#common/text/reason-of.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { laterPart } from "#platform/later-part.ts";
import { observable } from "#platform/state/observable.ts";
import { findChatToOpen } from "#workbench/mission/phone/chats-to-open.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { showToast } from "../kit/overlays/show-toast.ts";

const fetching = laterPart(() => import("#turn/relay/chats-at-home.ts"));

/** The chat that the phone is fetching from its computer; "" for none. */
export const chatOnItsWay = observable<string>("");

/** Goes on once the chat is here, at once for those that are. Else the owner reads why it doesn't come. */
export async function withChatHere(chatId: string, goOn: () => void): Promise<void> {
  const chat = findSession(chatId) ? undefined : findChatToOpen(homeMission.getState().mission, chatId);
  if (!chat) return goOn();
  chatOnItsWay.update(chatId);
  try {
    await fetching.use(({ fetchChatOfHome }) => fetchChatOfHome(chat));
    // He may have turned to another one meanwhile.
    if (chatOnItsWay.getState() === chatId) goOn();
  } catch (error) {
    showToast(reasonOf(error), { tone: "failed" });
  } finally {
    chatOnItsWay.update((current) => (current === chatId ? "" : current));
  }
}
