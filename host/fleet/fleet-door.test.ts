/*
 * Asks a studio's door over real connections, as phones, other studios and strangers would, and
 * checks who is let in and what each may reach. Each test gets a fresh studio named PC with an
 * open door, and it is closed again afterwards. Most devices come in through the helper's pair;
 * the pairing tests go through the code or the picture's secret themselves. The tests share the
 * mocked voice and the fixed door port.
 */
import { once } from "node:events";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { connect, type AddressInfo } from "node:net";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { doorPort, headlessFetchPath, infoPath, pairPath, voiceSynthesizePath } from "#common/fleet/door-protocol.ts";
import type { PeerRequest } from "#common/operations/fleet-operations.ts";
import { anyAddress, DoorForTests, withToken, type AskOptions } from "../../tests/world/studio-door.ts";
import { pairWith } from "./door/pair-with.ts";
import { fleetFamily } from "./fleet-family.ts";
import { phoneHelperRoutes } from "./routes/phone-helpers.ts";
import type { ScreenPictures } from "./screen/screen-pictures.ts";

let studio: DoorForTests;
/**
 * Lives as long as the file, and its calls aren't cleared here: a test that expects no call relies
 * on the earlier ones not having reached it.
 */
const voice = { synthesize: vi.fn(async () => ({ wav: new Uint8Array(300), engine: "" })), forget: () => {} };

beforeEach(async () => {
  studio = new DoorForTests("PC", phoneHelperRoutes(voice));
  await studio.door.setOpen(true);
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await studio.close();
});

const chat = "/api/fleet/remote-chat";
/**
 * Carries the sentence twice, with a tag in text and plain in local. Only the local part goes on
 * to the voice, together with the emotion and a priority.
 */
const speech = { text: "<giggle> Hello.", emotion: "calm", local: { text: "Hello.", voice: "af_heart", speed: 1, isWhisper: false } };

it("refuses whoever isn't one of the owner's devices, and what none of them may ask", async () => {
  const { token, deviceId } = await studio.pair();
  // Its token was good once, so this tells a withdrawn device from one that was never let in.
  const withdrawn = await studio.pair("Old phone");
  await studio.bridge.removeProgram(withdrawn.deviceId);
  // A valid token of the same bridge, but a program's and not a device's: the door must refuse it
  // too.
  const program = studio.bridge.addProgram("cursor", "Cursor").token;
  // No window of the studio is open: that is said only to a device that was let in.
  expect(await studio.ask(chat, { headers: withToken(token), from: anyAddress() })).toMatchObject({ status: 503 });
  expect(await studio.ask(chat, { headers: { authorization: `Bearer ${token}` } })).toMatchObject({ status: 503 });

  const upgrade = { connection: "upgrade", upgrade: "websocket", "sec-websocket-key": "dGhlIHNhbXBsZSBub25jZQ==", "sec-websocket-version": "13" };
  // Each row holds a path, the options and the expected status. 401 is for callers without a
  // device's token, 403 for a wrong host or origin even with a good token, and 404 for what the
  // door doesn't offer, even to a paired device.
  const attempts: [string, AskOptions, number][] = [
    [chat, {}, 401],
    [chat, { from: anyAddress() }, 401],
    [chat, { headers: withToken(withdrawn.token) }, 401],
    [chat, { headers: withToken(program) }, 401],
    [chat, { headers: withToken(`${token}x`) }, 401],
    [chat, { headers: withToken(deviceId) }, 401],
    [headlessFetchPath, { body: { url: "https://example.com" } }, 401],
    ...["mission", "waiting-plan", "page-picture", "owners-decision"].flatMap((path): [string, AskOptions, number][] => [
      [`/api/fleet/${path}`, { body: {} }, 401],
      [`/api/fleet/${path}`, { headers: withToken(withdrawn.token), body: {} }, 401],
      [`/api/fleet/${path}`, { headers: withToken(program), body: {} }, 401],
      // Another page of the phone's browser could open such an address.
      [`/api/fleet/${path}`, { headers: withToken(token) }, 404],
    ]),
    [voiceSynthesizePath, { body: speech }, 401],
    [chat, { headers: { ...withToken(token), host: "evil.test" } }, 403],
    [chat, { headers: { ...withToken(token), host: `localhost:${doorPort}` } }, 403],
    [chat, { headers: { ...withToken(token), origin: "https://evil.test" } }, 403],
    [chat, { headers: { ...withToken(token), origin: "null" } }, 403],
    ["http://evil.test/api/fleet/info", { headers: withToken(token) }, 403],
    ...["/socket", "/api/outside-fetch", "/api/vault", "/api/media", "/api/bridge/mcp", "/studio.db", "/../studio.db", "/..%2fstudio.db", "/%2e%2e/fleet.json", "//etc/passwd"]
      .flatMap((path): [string, AskOptions, number][] => [[path, { headers: withToken(token) }, 404], [path, { method: "POST", headers: withToken(token), body: "{}" }, 404]]),
    ["/socket", { headers: { ...withToken(token), ...upgrade } }, 404],
  ];
  // The second argument of expect names the row, as otherwise a failure wouldn't tell which of the
  // many attempts it was.
  for (const [path, options, status] of attempts) expect(await studio.ask(path, options), `${path} ${JSON.stringify(options)}`).toMatchObject({ status });
  // Anybody may read this answer without a token, so it must not tell the owner's email or
  // anything of a token.
  expect((await studio.ask(infoPath)).body).not.toMatch(/email|token/i);
});

it("takes a device that pairs again for the same one, whose old key opens nothing any more", async () => {
  const cursor = studio.bridge.addProgram("cursor", "Cursor");
  const other = await studio.pair("Pixel 8");
  // Shows the token of a program while pairing. That must not replace the program, which is why
  // cursor has to be there still at the end.
  const before = await studio.pair("Pixel 8", withToken(cursor.token));
  const now = await studio.pair("Pixel 8", withToken(before.token));
  // The token that is shown decides which device is replaced, not the name: all three are called
  // Pixel 8, yet other stays and only before gives way to now.
  expect(studio.door.state().devices.map(({ id }) => id)).toEqual([other.deviceId, now.deviceId]);
  expect(studio.bridge.programs.find(cursor.program.id)).toBeDefined();
  expect(await studio.ask(chat, { headers: withToken(before.token) })).toMatchObject({ status: 401 });
});

it("lets nobody in who guesses, however often", async () => {
  const guess = (secret: string) => studio.ask(pairPath, { body: { secret, deviceName: "Thief" } });
  // No pairing has been started yet, so there is nothing that an empty secret could match.
  expect(await guess("")).toMatchObject({ status: 403 });
  await studio.door.startPairing();
  const { code = "", url = "" } = studio.door.state().pairing ?? {};
  // Gives 200 different codes that are never the right one: for 999999 the first two are 000000
  // and 000001. The zeros in front keep them at six digits.
  const wrong = (number: number) => String((Number(code) + 1 + number) % 1_000_000).padStart(6, "0");
  // Sent together, so that the count of tries has to hold for simultaneous requests too. Five of
  // them use up the tries, and the others are refused because the code is over.
  const answers = await Promise.all(Array.from({ length: 200 }, (_, number) => guess(wrong(number))));
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([403]));
  // Even the right code comes too late now: Pairing gives out "" as its code once no try is left,
  // and redeem doesn't compare with that.
  expect(await guess(code)).toMatchObject({ status: 403 });
  expect(studio.door.state()).toMatchObject({ pairing: { code: "" }, devices: [] });
  // Nobody keeps the owner's phone out by guessing.
  expect(await guess(url.split("#")[1] ?? "")).toMatchObject({ status: 200 });
  // The secret of the picture has been used, which ends the whole pairing.
  expect(studio.door.state()).toMatchObject({ pairing: null });

  await studio.door.startPairing();
  const { code: next = "" } = studio.door.state().pairing ?? {};
  // redeem ends the pairing as soon as one secret matches, so the second of two right codes finds
  // none open. Sorting the statuses leaves open which request comes first.
  const twice = await Promise.all([guess(next), guess(next)]);
  expect(twice.map(({ status }) => status).toSorted()).toEqual([200, 403]);
});

it("lets another studio in by the code, which nobody between them learns", async () => {
  // The handler uses heard and isRelay, which are declared further down; that works because it
  // runs only on a request, when both have their values. When it doesn't relay, it sends an
  // invented key of 512 hex digits, the length of a real one, so that only the proof can give it
  // away.
  const thief = createServer(async (request, response) => {
    const body = await text(request);
    heard.push(body);
    // It asks the real studio, with all that it hears.
    const answer = isRelay ? await studio.ask(request.url ?? "", { body }) : { status: 200, body: JSON.stringify({ publicKey: "2".repeat(512), proof: "0".repeat(64) }) };
    response.writeHead(answer.status, { "content-type": "application/json" }).end(answer.body);
  }).listen(0, "127.0.0.1");
  onTestFinished(() => void thief.close());
  await once(thief, "listening");
  const heard: string[] = [];
  let isRelay = true;
  await studio.door.startPairing();
  const { code = "" } = studio.door.state().pairing ?? {};
  const notThere = "This isn't the code that the studio at this address shows.";
  // Assigns the variable that the server reads. In the first round the real studio answers, but
  // with a proof for its own host, while pairWith calculates with the thief's address: the two
  // differ although the code is right.
  for (isRelay of [true, false]) {
    await expect(pairWith(`http://127.0.0.1:${(thief.address() as AddressInfo).port}`, code, "Laptop")).rejects.toThrow(notThere);
  }
  // One body for each round: pairWith stops after the meeting, so the thief never gets the
  // device's proof, with which it could have paired.
  expect(heard).toHaveLength(2);
  // Looks for the code with its quotes, because six digits in a row may turn up by chance in a
  // long hex key.
  expect(heard.join()).not.toContain(`"${code}"`);
  const wrong = String((Number(code) + 1) % 1_000_000).padStart(6, "0");
  await expect(pairWith(`http://${studio.host}`, wrong, "Laptop")).rejects.toThrow(notThere);
  expect(studio.door.state().devices).toEqual([]);

  // A code may be typed with a space, since only its digits count. Each meeting costs a try: the
  // relay took the first, the wrong code the second, and this is the third of five.
  expect(await pairWith(`http://${studio.host}`, `${code.slice(0, 3)} ${code.slice(3)}`, "Laptop")).toMatchObject({ deviceName: "Laptop", studio: { deviceName: "PC" } });
  await expect(pairWith(`http://${studio.host}`, code, "Thief")).rejects.toThrow("isn't good any more");

  await studio.door.startPairing();
  // An empty code still makes a working key exchange, so each round gets as far as comparing
  // proofs and costs one try.
  for (let guess = 0; guess < 5; guess += 1) await expect(pairWith(`http://${studio.host}`, "", "Thief")).rejects.toThrow(notThere);
  // After five tries the state shows "" as the code, and meet answers null before it calculates
  // anything.
  await expect(pairWith(`http://${studio.host}`, studio.door.state().pairing?.code ?? "", "Thief")).rejects.toThrow("isn't good any more");
});

it("stays open for others when somebody holds hundreds of connections", async () => {
  const thief = anyAddress();
  // Without resume the sockets would never read the end of the stream and so wouldn't notice that
  // the door has closed them. The empty error handler keeps a reset connection from failing the
  // test.
  const held = Array.from({ length: 300 }, () => connect({ port: doorPort, host: studio.addresses[0], localAddress: thief }).on("error", () => {}).resume());
  onTestFinished(() => held.forEach((socket) => socket.destroy()));
  // Of the 300 connections from one address 60 stay and 240 are closed, which takes a moment.
  await vi.waitFor(() => expect(held.filter(({ closed }) => !closed)).toHaveLength(60));
  expect(await studio.ask(infoPath, { from: anyAddress() })).toMatchObject({ status: 200 });
});

it("reads no more than a device has to say", async () => {
  const { token } = await studio.pair();
  const endless = "x".repeat(30_000_000);
  for (const path of [pairPath, voiceSynthesizePath]) {
    // The door may cut the connection while the body is still being sent; ask then rejects, which
    // counts as a refusal here.
    const answer = await studio.ask(path, { headers: withToken(token), body: endless }).catch(() => ({ status: 400 }));
    expect(answer).toMatchObject({ status: 400 });
  }
  // The long body must be refused before the voice gets any work; the next request shows that the
  // door still serves the same device.
  expect(voice.synthesize).not.toHaveBeenCalled();
  expect(await studio.ask(voiceSynthesizePath, { headers: withToken(token), body: speech })).toMatchObject({ status: 200 });
  expect(voice.synthesize).toHaveBeenCalledWith({ ...speech.local, emotion: "calm", priority: "high" }, expect.anything());
});

it("moves with the computer's address, and says who is in its way", async () => {
  // Only intervals are faked, so that timeouts and the network go on as usual. The door is closed
  // and opened again because what beforeEach has started still runs by the real clock.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  await studio.door.setOpen(false);
  await studio.door.setOpen(true);
  const [before, after] = [studio.addresses, [anyAddress()]];
  // Takes the port at the new address before the studio moves there, so that its first attempt has
  // to fail.
  const other = createServer().listen(doorPort, after[0]);
  studio.addresses = after;
  await vi.advanceTimersByTimeAsync(10_000);
  await vi.waitFor(() => expect(studio.door.state()).toMatchObject({ addresses: [], problem: `Another program has port ${doorPort} at ${after[0]}.` }));
  // The old address is given up even though the new one can't be used yet.
  await expect(fetch(`http://${before[0]}:${doorPort}${infoPath}`)).rejects.toThrow();
  other.close();
  // The port is free now, and the next round takes it without anybody opening the door again.
  await vi.advanceTimersByTimeAsync(10_000);
  await vi.waitFor(() => expect(studio.door.state()).toMatchObject({ addresses: [`http://${studio.host}`], problem: "" }));
  vi.useRealTimers();
  expect(await studio.ask(infoPath)).toMatchObject({ status: 200 });
});

it("answers at the end of a tunnel under its name alone, as long as that is open", async () => {
  expect(studio.door.state().tunnel).toEqual({ canOpen: false, url: "" });
  // The script put here plays the tunnel program: it writes its fourth argument to a file, prints
  // a public address and then sleeps, since a tunnel lasts as long as its program runs.
  const tools = join(studio.folder, "tools");
  mkdirSync(tools);
  // It tells where it leads.
  writeFileSync(join(tools, "cloudflared"), `#!/bin/sh\necho "$4" > ${join(studio.folder, "target")}; echo "https://three-random-words.trycloudflare.com"; exec sleep 60\n`, { mode: 0o755 });
  // The folder comes first, so this script is found before a real program of that name; afterEach
  // restores the variable.
  vi.stubEnv("PATH", `${tools}:${process.env["PATH"]}`);
  await studio.door.setTunnel(true);
  await studio.door.startPairing();
  const url = "https://three-random-words.trycloudflare.com";
  expect(studio.door.state()).toMatchObject({ tunnel: { canOpen: true, url }, pairing: { url: expect.stringContaining(`${url}/pair#`) } });
  expect(studio.door.endpoints().tunnelUrl).toBe(url);

  // The local end of the tunnel, as the script was told it. Asking there with the public host name
  // does what the tunnel would do.
  const at = new URL(readFileSync(join(studio.folder, "target"), "utf8"));
  const headers = { host: new URL(url).host };
  expect(await studio.ask(infoPath, { at, headers: { ...headers, origin: url } })).toMatchObject({ status: 200 });
  expect(await studio.ask(chat, { at, headers })).toMatchObject({ status: 401 });
  // In turn: the tunnel's end without its name, the same end under the studio's local name, the
  // ordinary door under the tunnel's name, and a foreign origin.
  for (const attempt of [{ at }, { at, headers: { host: studio.host } }, { headers }, { at, headers: { ...headers, origin: "https://evil.test" } }]) {
    expect(await studio.ask(infoPath, attempt), JSON.stringify(attempt)).toMatchObject({ status: 403 });
  }
  await studio.door.setTunnel(false);
  // The port of the tunnel's end is closed, so the connection itself is refused, while the door
  // stays open in the local network.
  await expect(studio.ask(infoPath, { at, headers })).rejects.toThrow("ECONNREFUSED");
  expect(studio.door.state()).toMatchObject({ isOpen: true, tunnel: { url: "" } });
});

it("switches the bot of another studio, as long as that is one that has let this one in", async () => {
  const laptop = new DoorForTests("Laptop");
  onTestFinished(() => laptop.close());
  const { token, studio: { deviceId: id, deviceName: name, os, version: appVersion } } = await laptop.pair("PC");
  const endpoint = `http://${laptop.host}`;
  const asked: unknown[] = [];
  // Plays the laptop's open window: it notes each request without its random id and answers at
  // once. It has to pass itself to answer, which compares windows by identity.
  const window = {
    id: "main", sendPicture: () => true, onClosed: () => () => {},
    sendEvent(event: string, detail: unknown) {
      if (event !== "onFleetPeerRequest") return;
      const { requestId, ...request } = detail as PeerRequest;
      asked.push(request);
      laptop.door.peers.answer(window, { requestId, part: { ok: true }, isLast: true });
    },
  };
  laptop.door.peers.serve(window);
  const { fleetActivateRemoteBot, fleetFindPeerAt } = fleetFamily({ door: studio.door, fleetIdentity: studio.identity, bridge: studio.bridge, screen: {} as ScreenPictures, ollama: { chosenModel: null } })(window);
  const activate = () => fleetActivateRemoteBot?.({ endpoint, botId: "tea", botName: "Tea", botIcon: "🍵" });
  // The laptop has given out a token, but the PC hasn't kept it yet, so it has no peer at this
  // address to ask.
  expect(await activate()).toMatchObject({ ok: false });
  await studio.identity.keepPeer({ device: { id, name, os, appVersion, buildTimestamp: 0, ip: "", endpoint, isThisDevice: false, status: "online" }, token });
  expect(await activate()).toEqual({ ok: true });
  expect(await fleetFindPeerAt?.({ id, address: endpoint })).toBe("there");
  // Somebody else's door has that address now.
  expect(await fleetFindPeerAt?.({ id, address: `http://${studio.host}` })).toBe("removed");
  // The list has a single entry: the attempt before keepPeer never reached the laptop's window.
  expect(asked).toMatchObject([{ device: { name: "PC" }, path: "remote-bot-config", body: { config: { activeBotId: "tea" }, updatedBy: "PC" } }]);
  await laptop.door.setOpen(false);
  expect(await activate()).toEqual({ ok: false, error: "Laptop doesn't answer." });
  // Nothing answers at the address now, which is told apart from "removed", where a door answers
  // but doesn't know the token.
  expect(await fleetFindPeerAt?.({ id, address: endpoint })).toBe("silent");
});
