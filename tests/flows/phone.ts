import { chromium, type Page } from "@playwright/test";
import { randomInt } from "node:crypto";
import { connect, createServer, type Socket } from "node:net";
import { hostname } from "node:os";
import { doorPort } from "../../src/common/fleet/door-protocol.ts";
import { chromiumForTests } from "../world/chromium-for-tests.ts";

export interface Phone {
  page: Page;
  /** An address of the studio as the phone sees it: by a name, for browsers trust a plain 127.x more than any other address in the network. */
  at(path: string): string;
  /** The phone leaves the Wi-Fi for as long as this takes. */
  whileOffline(run: () => Promise<void>): Promise<void>;
  close(): Promise<void>;
}

/** A phone in the same network as the studio whose door stands at the address. */
export async function startPhone(doorAddress: string): Promise<Phone> {
  const name = `${hostname().toLowerCase()}.local`;
  const wifi = await startWifi(doorAddress);
  const browser = await chromium.launch({ executablePath: chromiumForTests(), args: [`--host-resolver-rules=MAP ${name} ${wifi.address}`] });
  const page = await browser.newPage({
    viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true,
    userAgent: "Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/130.0.0.0 Mobile Safari/537.36",
  });
  return {
    page,
    at: (path) => `http://${name}:${doorPort}${path}`,
    async whileOffline(run) {
      wifi.setOn(false);
      await run();
      wifi.setOn(true);
    },
    async close() {
      await browser.close();
      wifi.close();
    },
  };
}

/** Passes on what the phone and the door say to each other. */
async function startWifi(doorAddress: string) {
  const address = `127.${randomInt(1, 255)}.${randomInt(255)}.${randomInt(1, 255)}`;
  const sockets = new Set<Socket>();
  let isOn = true;
  const server = createServer((phone) => {
    if (!isOn) return void phone.destroy();
    const door = connect(doorPort, doorAddress);
    for (const [socket, other] of [[phone, door], [door, phone]] as const) {
      sockets.add(socket);
      socket.on("error", () => {}).on("close", () => {
        sockets.delete(socket);
        other.destroy();
      });
      socket.pipe(other);
    }
  });
  await new Promise<void>((done) => server.listen(doorPort, address, done));
  const cut = () => sockets.forEach((socket) => socket.destroy());
  return {
    address,
    setOn(next: boolean) {
      isOn = next;
      if (!isOn) cut();
    },
    close() {
      server.close();
      cut();
    },
  };
}
