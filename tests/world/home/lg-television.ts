/*
 * Plays a television on the local network, from being found to being worked. A search by multicast
 * is answered with the address of a description over HTTP, which holds the name; the remote
 * control is a WebSocket on the same IP address. There a client has to register before its orders
 * are taken. The `television` object is shared with the test, which reads orders and questions
 * from it and can set `isRefused`.
 */
import { randomInt } from "node:crypto";
import { createSocket } from "node:dgram";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { WebSocketServer, type WebSocket } from "ws";

export interface Television {
  ip: string;
  name: string;
  /** What it was told, such as "audio/volumeUp". */
  orders: { order: string; payload: Record<string, unknown> }[];
  /** How often it has asked whether somebody may work it. */
  questions: number;
  /** Somebody says no there. */
  isRefused: boolean;
  close(): Promise<void>;
}

/** A television of LG with an address of its own, that answers who looks for one in the network. */
export async function startLgTelevision(): Promise<Television> {
  const ip = `127.${randomInt(1, 255)}.${randomInt(255)}.${randomInt(2, 255)}`;
  // The key is drawn at each start, so a client that comes with the key of another television is
  // asked again.
  const key = `key-${randomInt(1e9)}`;
  const television: Television = { ip, name: `Living room ${ip}`, orders: [], questions: 0, isRefused: false, close };

  const description = createServer((_request, response) => response.end(`<root><device><friendlyName>${television.name}</friendlyName><manufacturer>LG Electronics</manufacturer></device></root>`));
  await new Promise<void>((resolve) => description.listen(0, ip, resolve));
  const remote = new WebSocketServer({ host: ip, port: 3000 });
  remote.on("connection", serve);

  // This socket is bound to the television's own address, so answers come from there. The one for
  // questions listens on all addresses.
  const answers = createSocket("udp4");
  await new Promise<void>((resolve) => answers.bind(0, ip, resolve));
  // `reuseAddr` lets several sockets share port 1900, such as those of other televisions.
  const questions = createSocket({ type: "udp4", reuseAddr: true });
  questions.on("message", (text, { address, port }) => {
    // Searches for other kinds of devices get no answer.
    if (!String(text).includes("urn:lge-com:service:webos-second-screen:1")) return;
    const place = `http://${ip}:${(description.address() as AddressInfo).port}/description.xml`;
    answers.send(`HTTP/1.1 200 OK\r\nLOCATION: ${place}\r\nST: urn:lge-com:service:webos-second-screen:1\r\n\r\n`, port, address);
  });
  await new Promise<void>((resolve) => questions.bind(1900, resolve));
  // Searches go to this multicast group, and the socket has to join it to hear them.
  questions.addMembership("239.255.255.250");
  return television;

  function serve(socket: WebSocket): void {
    // Registration counts for one connection. After connecting again, a client must register anew,
    // but with the right key it isn't asked.
    let isRegistered = false;
    const send = (message: object) => socket.send(JSON.stringify(message));
    socket.on("message", (text) => {
      const { id, type, uri, payload = {} } = JSON.parse(String(text)) as { id: string; type: string; uri?: string; payload?: Record<string, unknown> };
      if (type === "register") {
        // Without the right key the client first hears that somebody is being asked, and then at
        // once either the refusal or the registration with the key. A client that already has the
        // key gets in even while `isRefused` is set.
        if (payload["client-key"] !== key) {
          television.questions += 1;
          send({ id, type: "response", payload: { pairingType: "PROMPT", returnValue: true } });
          if (television.isRefused) return send({ id, type: "error", error: "403 User rejected pairing", payload: {} });
        }
        isRegistered = true;
        return send({ id, type: "registered", payload: { "client-key": key } });
      }
      if (!isRegistered) return send({ id, type: "error", error: "401 insufficient permissions", payload: {} });
      television.orders.push({ order: uri?.replace("ssap://", "") ?? "", payload });
      send({ id, type: "response", payload: { returnValue: true } });
    });
  }

  async function close(): Promise<void> {
    questions.close();
    answers.close();
    // Closing the WebSocket server doesn't end its open connections, and its callback would wait
    // for them, so they are ended first.
    for (const client of remote.clients) client.terminate();
    await Promise.all([new Promise((resolve) => remote.close(resolve)), new Promise((resolve) => description.close(resolve))]);
  }
}
