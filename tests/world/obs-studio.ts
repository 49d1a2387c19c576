/*
 * Speaks OBS's websocket protocol on a free local port, with just enough state to switch scenes.
 * It greets each connection, answers the client's identification, and then handles single requests
 * or batches through one shared function. The current scene lives on the returned object, so a
 * test can set or read it while clients change it by request. Events meant for browser sources are
 * handed to the callback instead of a page.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";

/**
 * The inner `requestData` belongs to a vendor request: the outer one wraps it, and the event's
 * name and data lie inside.
 */
interface ObsRequest {
  requestType: string;
  requestId?: string;
  requestData?: { sceneName?: string; requestData?: { event_name: string; event_data: object } };
}

interface Message {
  /**
   * As used below: 0 greets, 1 identifies the client, 2 accepts it, 7 answers one request, 8 asks
   * for a batch and 9 brings its results.
   */
  op: number;
  d: ObsRequest & { authentication?: string; haltOnFailure?: boolean; requests?: ObsRequest[] };
}

export interface ObsStudio {
  address: string;
  /** The one on the stream. */
  scene: string;
  close(): Promise<void>;
}

const scenes = ["Main Host Face Cam", "Break"];
const [challenge, salt] = ["challenge-of-this-session", "salt-of-this-server"];
const hash = (text: string) => createHash("sha256").update(text).digest("base64");

/** An OBS Studio with two scenes and one browser source, as its websocket shows it. What it is to tell its browser sources, `onEvent` hears. */
export async function startObsStudio(onEvent: (name: string, detail: object) => void = () => {}, password = ""): Promise<ObsStudio> {
  const server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  await once(server, "listening");

  const answer = ({ requestType, requestId, requestData = {} }: ObsRequest) => {
    // The key `responseData` is left out altogether when there is nothing to tell, as after a
    // change of scene.
    const done = (responseData?: object) => ({ requestType, requestId, requestStatus: { result: true, code: 100 }, ...(responseData && { responseData }) });
    const refused = (code: number, comment: string) => ({ requestType, requestId, requestStatus: { result: false, code, comment } });
    const event = requestData.requestData;
    switch (requestType) {
      case "GetInputList":
        return done({ inputs: [{ inputName: "Overlay", unversionedInputKind: "browser_source" }] });
      case "GetSceneList":
        // `obs` is declared further down, which works because this runs only when a message
        // arrives. It reads the scene anew each time.
        return done({ currentProgramSceneName: obs.scene, scenes: scenes.map((sceneName) => ({ sceneName })) });
      case "SetCurrentProgramScene":
        // An unknown or absent name is refused before the assignment, so the scene on the stream
        // stays as it was.
        if (!scenes.includes(requestData.sceneName ?? "")) return refused(600, `No source was found by the name of \`${requestData.sceneName}\`.`);
        obs.scene = requestData.sceneName ?? "";
        return done();
      case "CallVendorRequest":
        if (event) onEvent(event.event_name, event.event_data);
        return done({});
      default:
        return refused(204, "Your request type is not valid.");
    }
  };

  server.on("connection", (socket) => {
    const send = (op: number, d: object) => socket.send(JSON.stringify({ op, d }));
    // The challenge and salt are sent only if a password is set; their presence tells the client
    // that it must authenticate.
    send(0, { obsWebSocketVersion: "5.5.2", rpcVersion: 1, ...(password && { authentication: { challenge, salt } }) });
    socket.on("message", (text) => {
      const { op, d } = JSON.parse(String(text)) as Message;
      // The client proves the password without sending it: it hashes password and salt, then that
      // base64 text with the challenge. Without a password, whatever it sends is accepted.
      if (op === 1) return password && d.authentication !== hash(hash(password + salt) + challenge) ? socket.close(4009, "Authentication failed.") : send(2, { negotiatedRpcVersion: 1 });
      if (op !== 8) return send(7, answer(d));
      const results: ReturnType<typeof answer>[] = [];
      for (const request of d.requests ?? []) {
        results.push(answer(request));
        // The failed result is already in the list when the batch stops: of three requests whose
        // second fails, two results come back and the third never runs.
        if (d.haltOnFailure && !results.at(-1)?.requestStatus.result) break;
      }
      send(9, { requestId: d.requestId, results });
    });
  });
  const obs: ObsStudio = {
    address: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`, scene: "Break",
    async close() {
      // Closing the server doesn't end its open connections, and its "close" event waits for them,
      // so they are cut first.
      for (const socket of server.clients) socket.terminate();
      server.close();
      await once(server, "close");
    },
  };
  return obs;
}
