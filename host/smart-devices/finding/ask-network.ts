import { createSocket } from "node:dgram";
import { ownAddresses } from "../../network/own-addresses.ts";

const group = "239.255.255.250";
const port = 1900;
const largestAnswers = 200;

export interface NetworkAnswer {
  ip: string;
  /** Where the device describes itself. */
  location: URL;
  /** What it says that it is. */
  kind: string;
}

/** Asks all devices in the local networks whether they are one of these kinds (SSDP). */
export async function askNetwork(kinds: readonly string[], waitMs: number): Promise<NetworkAnswer[]> {
  const answers = await Promise.all(ownAddresses().map(({ address }) => askFrom(address, kinds, waitMs)));
  return answers.flat();
}

function askFrom(address: string, kinds: readonly string[], waitMs: number): Promise<NetworkAnswer[]> {
  const answers: NetworkAnswer[] = [];
  const socket = createSocket("udp4");
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(patience);
      socket.close();
      resolve(answers);
    };
    const patience = setTimeout(end, waitMs);
    // A network that takes no such questions has no such devices.
    socket.once("error", end);
    socket.on("message", (text, { address: ip }) => {
      const answer = readAnswer(String(text), ip);
      if (answer && answers.length < largestAnswers) answers.push(answer);
    });
    socket.bind(0, () => {
      socket.setMulticastInterface(address);
      const waitSeconds = Math.max(1, Math.floor(waitMs / 1000) - 1);
      for (const kind of kinds) {
        socket.send(`M-SEARCH * HTTP/1.1\r\nHOST: ${group}:${port}\r\nMAN: "ssdp:discover"\r\nMX: ${waitSeconds}\r\nST: ${kind}\r\n\r\n`, port, group, () => {});
      }
    });
  });
}

/** A device describes nobody but itself. */
function readAnswer(text: string, ip: string): NetworkAnswer | null {
  const header = (name: string) => new RegExp(`^${name}:[ \\t]*(\\S+)`, "im").exec(text)?.[1] ?? "";
  const location = URL.parse(header("location"));
  return location?.protocol === "http:" && location.hostname === ip ? { ip, location, kind: header("st") } : null;
}
