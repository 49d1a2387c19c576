/*
 * Connects a window with the bridge of this studio, with that of another studio, and with the
 * tunnel that makes an app public. Each window gets its own operations and subscriptions, while
 * the bridge, the tunnel and the list of questions asked elsewhere are shared by all windows. A
 * message goes to the other studio when the call names its address, and otherwise into the local
 * bridge. Expected failures of joining, opening, adding and tunnelling come back as outcomes.
 */
import type { BridgeMessage, BridgeOperations, NewBridgeMessage } from "#common/operations/bridge-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { AppTunnel } from "./app-tunnel.ts";
import type { Bridge } from "./bridge.ts";
import { openInEditor } from "./projects/open-in-editor.ts";
import { programBridgePath } from "./programs/program-server.ts";
import { programSetup } from "./programs/program-setup.ts";
import type { RemoteBridge } from "./remote-bridge.ts";
import { studioPlatform } from "./studio-door.ts";

/** The same question isn't asked twice within this time. */
const answerMs = 10 * 60_000;
/**
 * Keeps the list from growing as long as the studio runs; the oldest questions fall out first.
 */
const mostQuestions = 20;

interface Surroundings {
  remote: RemoteBridge;
  tunnel: AppTunnel;
  studioAddress(): string;
}

export function bridgeFamily(bridge: Bridge, { remote, tunnel, studioAddress }: Surroundings): OperationFamily {
  /** What the bridge of another studio has got from here lately. */
  let questionsElsewhere: BridgeMessage[] = [];
  return (window) => {
    // `subscribe` gives back what ends the subscription, and `onClosed` runs that when the window
    // goes, so a closed window gets no more events.
    window.onClosed(bridge.subscribe((update) => window.sendEvent("onBridgeUpdate", update)));
    window.onClosed(tunnel.subscribe(() => {
      window.sendEvent("onBridgeUpdate", { messages: [], programs: bridge.listPrograms(), appTunnel: tunnel.open });
    }));
    // Belongs to one window and goes along with each of its polls, so that what one window has
    // read doesn't count as read for another.
    const known = { address: "", change: 0, syncedAt: 0 };

    const operations: Omit<BridgeOperations, "bridgeStartAppTunnel" | "bridgeStopAppTunnel"> = {
      bridgePostMessage: ({ remoteBridgeUrl, ...message }) => post(message, remoteBridgeUrl),
      sendBridgeMessage: async ({ remoteBridgeUrl, ...message }) => void (await post(message, remoteBridgeUrl)),
      bridgeGetState: async () => ({ ...bridge.state(), appTunnel: tunnel.open }),
      bridgeJoinRemote: ({ address, token }) => outcomeOf(async () => {
        await remote.join(address, token);
        return {};
      }),
      bridgePollRemote: (address) => remote.poll(address, known),

      async bridgeSyncProjectFromZerudoravoz({ remoteBridgeUrl, question = "", projectPath }) {
        // The question is posted before anything is read, so that the state fetched below can
        // already contain it.
        const messages = question.trim() ? await ask(question, remoteBridgeUrl, projectPath) : undefined;
        if (remoteBridgeUrl) {
          // A fresh marker asks for the whole state instead of the news, and leaves this window's
          // own marker as it was, so its next poll misses nothing.
          const news = await remote.poll(remoteBridgeUrl, { address: "", change: 0, syncedAt: 0 });
          return { ...(news?.activeProject && { projectInfo: news.activeProject }), ...(news && { messages: news.messages }) };
        }
        // A program at work on the project is preferred, since it can tell more than the files.
        // Without one the folder is inspected, and without a path the active project's folder.
        const program = bridge.programAtWork(projectPath);
        const projectInfo = program ? await bridge.syncProject(program) : await bridge.inspectProject(projectPath || bridge.projects.activeFolder());
        return { ...(projectInfo && { projectInfo }), ...(messages && { messages }) };
      },
      projectInspect: (projectPath) => bridge.inspectProject(projectPath),

      bridgeOpenProject: ({ query, instructions = "", remoteBridgeUrl, launchInIde, isOwnIdeOnly }) => outcomeOf(async () => {
        const project = bridge.projects.find(query);
        const projectInfo = project && (await bridge.inspectProject(project.path));
        if (!projectInfo) throw new Error(`The studio has no project "${query}", or several of that name, or its folder is gone.`);
        const programs = bridge.listPrograms();
        // A project counts as open if a connected program works in it; then no second editor is
        // started.
        const isOpen = programs.some(({ isConnected, projectPath }) => isConnected && bridge.projects.isSame(projectPath, project.path));
        // True also stands for "nothing had to be opened". With `isOwnIdeOnly` a failure to open
        // is passed over, and the instructions are still posted.
        const opens = launchInIde && !isOpen ? await openInEditor(project.path, programs.map(({ platform }) => platform), isOwnIdeOnly) : true;
        if (!opens && !isOwnIdeOnly) throw new Error(`No editor was found that can be opened from here. Open ${project.path} in yours.`);
        const [message] = instructions.trim()
          ? await post({ type: "chat", title: `About ${projectInfo.projectName}`, content: instructions, projectPath: project.path }, remoteBridgeUrl)
          : [];
        return { projectInfo, ...(message && { message }) };
      }),
      bridgeArchivePendingFixes: async ({ ids }) => ({ archivedCount: bridge.archiveFixes(ids), messages: bridge.messages.list() }),

      bridgeAddProgram: ({ platform, label = "" }) => outcomeOf(async () => {
        const { program, token } = bridge.addProgram(platform, label);
        // Another studio gets the bare origin and adds its own path; a coding program gets the
        // complete address of its endpoint.
        const address = studioAddress() + (platform === studioPlatform ? "" : programBridgePath);
        return { program, token, address, setup: programSetup(platform, address, token) };
      }),
      bridgeRemoveProgram: ({ id }) => bridge.removeProgram(id),
    };
    // Without the tunnel program its two operations are absent altogether, and a page can tell by
    // that whether to offer them.
    if (!tunnel.isInstalled) return operations;

    return {
      ...operations,
      bridgeStartAppTunnel: (address) => outcomeOf(async () => ({ url: await tunnel.start(address) })),
      bridgeStopAppTunnel: () => tunnel.stop(),
    };
  };

  /** The posted message stands first. */
  async function post(message: NewBridgeMessage, remoteBridgeUrl: string | undefined): Promise<BridgeMessage[]> {
    if (!remoteBridgeUrl) return bridge.post(message);
    const posted = await remote.post(remoteBridgeUrl, message);
    // Messages for another studio don't enter the local store, so questions are noted here, with
    // the time of this computer's clock. Otherwise `ask` would compare times of two clocks.
    if (posted.type === "ask_zerudoravoz") questionsElsewhere = [{ ...posted, timestamp: Date.now() }, ...questionsElsewhere].slice(0, mostQuestions);
    return [posted];
  }

  async function ask(question: string, remoteBridgeUrl: string | undefined, projectPath: string | undefined): Promise<BridgeMessage[] | undefined> {
    // The same words count as asked if they are less than ten minutes old: after nine minutes
    // nothing is posted, after eleven they are. A project path missing on either side fits any
    // project; two different paths make two questions.
    const isAsked = (remoteBridgeUrl ? questionsElsewhere : bridge.messages.list()).some(({ type, content, timestamp, projectPath: asked = "" }) => {
      const isOther = projectPath && asked && !bridge.projects.isSame(asked, projectPath);
      return type === "ask_zerudoravoz" && content === question && !isOther && Date.now() - timestamp < answerMs;
    });
    return isAsked ? undefined : post({ type: "ask_zerudoravoz", title: "Question from Vyra Bot to Zerudoravoz", content: question, projectPath }, remoteBridgeUrl);
  }
}
