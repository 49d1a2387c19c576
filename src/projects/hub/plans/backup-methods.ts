/*
 * Hands a project's record and its chats to the desktop shell for a backup. Project and shell
 * bridge are checked first, so nothing is loaded when either is lacking. The chats are then filled
 * up with their archived messages before the export gets them. A failure in loading or exporting
 * comes back as a result with ok false.
 */
import { getColdArchive } from "#conversation/memory/cold-archive.ts";
import { openChats } from "#conversation/saving/open-chats.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { chatsOfProject } from "../../chats/project-of-chat.ts";
import { storedProjectOf } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";

/** Of those that belong to no project, for the backup of one that has no chats of its own. Other companies' chats go into none. */
const mostFreeChats = 5;

export function makeBackupMethods(store: ProjectStore) {
  return {
    async exportProjectBackup(projectId: string, sessions: readonly ListedChat[]): Promise<{ ok: boolean; message: string }> {
      const project = store.find(projectId);
      if (!project) return { ok: false, message: "Project not found" };
      const exportBackup = getShellBridge()?.projectsExportBackup;
      if (!exportBackup) return { ok: false, message: "Backup export requires desktop mode" };
      const { projects } = store.getState();
      const own = chatsOfProject(projectId, projects, sessions);
      // The record that goes out carries this copy of companyStack, without webhookToken; a
      // project without a stack gets an empty object.
      const { webhookToken: _secret, ...companyStack } = project.companyStack ?? {};
      // With no own chats and eight free ones, the first five go in; with a single own chat, just
      // that one.
      const exported = await openWhole(own.length > 0 ? own : chatsOfProject(undefined, projects, sessions).slice(0, mostFreeChats))
        .then((chats) => exportBackup({ project: storedProjectOf({ ...project, companyStack }), sessions: chats }))
        .catch(asFailure);
      return { ok: exported.ok, message: exported.ok ? exported.message || "Export complete" : exported.error };
    },
  };
}

/** Of a long chat, only the end stands in its list of messages. */
async function openWhole(chats: readonly ListedChat[]) {
  const opened = await openChats(chats);
  return Promise.all(opened.map(async (chat) => {
    if (!chat.coldMessageCount) return { ...chat };
    // One page holds the whole archive, as its limit is the count itself. Archived messages go in
    // front to keep the conversation in order: 120 of them and 30 in the list make 150.
    const { messages } = await getColdArchive().loadPage({ sessionId: chat.id, offset: 0, limit: chat.coldMessageCount });
    return { ...chat, messages: [...messages, ...chat.messages] };
  }));
}
