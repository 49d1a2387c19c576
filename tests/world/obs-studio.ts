import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { WebSocketServer } from "ws";

interface Message {
  op: number;
  d: { requestType: string; requestId: string; requestData?: { requestData?: { event_name: string; event_data: object } } };
}

export interface ObsStudio {
  address: string;
  close(): Promise<void>;
}

/** An OBS Studio with one browser source, as its websocket shows it. What it is to tell its browser sources, `onEvent` hears. */
export async function startObsStudio(onEvent: (name: string, detail: object) => void): Promise<ObsStudio> {
  const server = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  await once(server, "listening");
  server.on("connection", (socket) => {
    const send = (op: number, d: object) => socket.send(JSON.stringify({ op, d }));
    send(0, { obsWebSocketVersion: "5.5.2", rpcVersion: 1 });
    socket.on("message", (text) => {
      const { op, d: { requestType, requestId, requestData } } = JSON.parse(String(text)) as Message;
      if (op === 1) return send(2, { negotiatedRpcVersion: 1 });
      const event = requestType === "CallVendorRequest" ? requestData?.requestData : undefined;
      if (event) onEvent(event.event_name, event.event_data);
      const responseData = requestType === "GetInputList" ? { inputs: [{ inputName: "Overlay", unversionedInputKind: "browser_source" }] } : {};
      send(7, { requestType, requestId, requestStatus: { result: true, code: 100 }, responseData });
    });
  });
  return {
    address: `ws://127.0.0.1:${(server.address() as AddressInfo).port}`,
    async close() {
      for (const socket of server.clients) socket.terminate();
      server.close();
      await once(server, "close");
    },
  };
}
