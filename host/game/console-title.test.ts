/*
 * Lets a fake console on a local UDP port answer the search, and checks what is read from its
 * reply.
 */
import { createSocket } from "node:dgram";
import { expect, test } from "vitest";
import { findRunningTitle } from "./console-title.ts";

test("a console tells which game it runs", async () => {
  const fakeConsole = createSocket("udp4");
  fakeConsole.on("message", (question, { port, address }) => {
    const isAsked = String(question).startsWith("SRCH * HTTP/1.1\n");
    if (isAsked) fakeConsole.send("HTTP/1.1 200 Ok\nhost-type:PS5\nrunning-app-name:Sword Road\nhost-name:Den\n", port, address);
  });
  // Port 0 takes any free port, which is known only after binding.
  await new Promise<void>((resolve) => fakeConsole.bind(0, "127.0.0.1", resolve));
  expect(await findRunningTitle("127.0.0.1", fakeConsole.address().port)).toEqual({ ps5Ip: "127.0.0.1", runningTitleName: "Sword Road", isOn: true });
  fakeConsole.close();
});
