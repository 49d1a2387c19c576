import { createSocket } from "node:dgram";

interface RunningTitle {
  ps5Ip: string;
  /** "" while none runs, or where the console doesn't tell. */
  runningTitleName: string;
  /** False in standby. */
  isOn: boolean;
}

const question = "SRCH * HTTP/1.1\ndevice-discovery-protocol-version:00030010\n";
const everybody = "255.255.255.255";
const waitMs = 2000;
const longestTitle = 80;

/** Consoles answer this question about themselves in the local network, also in standby. */
export function findRunningTitle(address = everybody, port = 9302): Promise<RunningTitle> {
  const socket = createSocket("udp4");
  return new Promise<RunningTitle>((resolve, reject) => {
    setTimeout(() => reject(new Error("No console answered in the local network.")), waitMs).unref();
    socket.on("error", reject);
    socket.on("message", (answer, { address: ps5Ip }) => {
      const text = answer.toString("utf8");
      if (!/^HTTP\/1\.1 \d/.test(text)) return;
      resolve({ ps5Ip, isOn: / 200 /.test(text.split("\n", 1)[0] ?? ""), runningTitleName: /^running-app-name:(.*)$/m.exec(text)?.[1]?.trim().slice(0, longestTitle) ?? "" });
    });
    socket.bind(() => {
      socket.setBroadcast(address === everybody);
      socket.send(question, port, address);
    });
  }).finally(() => socket.close());
}
