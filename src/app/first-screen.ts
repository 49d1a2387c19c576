import { pause } from "#common/pause.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import { chatsAreThere, chatStore, findSession } from "#conversation/session/chat-store.ts";

/** What the archive hasn't given by then comes in beside the rest. */
const patienceMs = 500;
const unseenMs = 250;

/** Finishes once the owner sees his chats, and the one on screen with its messages. */
export async function firstScreenStands(): Promise<void> {
  await Promise.race([lastChatIsThere(), pause(patienceMs)]);
  await nextPicture();
}

async function lastChatIsThere(): Promise<void> {
  await chatsAreThere();
  await openChat(findSession(chatStore.getState().activeSessionId));
}

/** A window that isn't in sight draws none, and the studio runs there all the same. */
function nextPicture(): Promise<void> {
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, unseenMs);
  });
}
