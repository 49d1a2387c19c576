/*
 * Tries whole apps in a real browser and checks both what is reported and what is left alone. The
 * first test runs sample shops sound and then with planted faults, the second a small static site
 * with quiet faults, the third a server that tries to reach a listener outside of its copy. Each
 * sets up a temporary folder with the app and its trials, calls tryCopy on it, and clears up in a
 * finally block.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { createServer, type AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { expect, test } from "vitest";
import { plantedFaults } from "../../tests/world/projects/planted-faults.ts";
import { AppMaps } from "../atlas/app-maps.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { copyDependencies } from "../worktrees/copy-dependencies.ts";
import { buildCopy, tryCopy } from "./tester-family.ts";
import { isServedFrom } from "./who-serves.ts";

/**
 * Resolved against the working directory, so the tests have to be started where this path exists.
 */
const starters = resolve("tests/world/projects");
/** Next.js is none of the studio's packages: `npm install next react react-dom` elsewhere, and name that folder. */
const packagesOf: Readonly<Record<string, string | undefined>> = { "tea-react": resolve("node_modules"), "tea-next": process.env["NEXT_PACKAGES"] };

// The Next.js shop is left out unless NEXT_PACKAGES names a folder. The other shops run in any
// case.
test.each(Object.keys(plantedFaults).filter((name) => name !== "tea-next" || packagesOf[name]))("finds what is broken in the shop %s, and nothing else", async (name) => {
  // The temporary folder may be reached through a symbolic link, as on macOS. The real path is the
  // one that programs running in it report.
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-tester-")));
  const programs = new RunningPrograms(join(folder, "running"));
  const tools = { programs, maps: new AppMaps(), chromiumFlags: [], trials: join(folder, "trials") };
  const app = join(folder, "app");
  cpSync(join(starters, name), app, { recursive: true });
  const packages = packagesOf[name];
  // Next.js takes them only where they lie in the project.
  if (name === "tea-next") await copyDependencies(dirname(packages ?? ""), app);
  else if (packages) symlinkSync(packages, join(app, "node_modules"));
  try {
    // The sound shop comes first: anything reported here would be a false alarm, and the faults
    // found later would prove little.
    const sound = await tryCopy(tools, app);
    expect(sound).toMatchObject({ faults: [], untried: [] });
    expect(await buildCopy(tools, app)).toMatchObject({ result: "built" });

    const { build, faults } = plantedFaults[name] ?? { faults: [] };
    // The fault for the build is planted together with the others, so one more trial and one more
    // build cover them.
    for (const { file, sound: before, broken } of [...faults, ...(build ? [build] : [])]) {
      const text = readFileSync(join(app, file), "utf8");
      // Without this check, replace would quietly change nothing if the sample had been edited,
      // and the fault would seem to be overlooked.
      expect(text).toContain(before);
      writeFileSync(join(app, file), text.replace(before, broken));
    }
    const trial = await tryCopy(tools, app);
    const titles = trial.faults.map(({ title }) => title);
    // Each title is turned into the file whose planted fault it tells of. A title that fits none
    // stays as it is and breaks the comparison, as does a fault that is missing or reported twice.
    // Sorting takes the order out of it.
    expect(titles.map((title) => faults.find(({ told }) => told.test(title))?.file ?? title).toSorted()).toEqual(faults.map(({ file }) => file).toSorted());
    expect(await buildCopy(tools, app)).toMatchObject({ result: "failed" });
    // Its orders were the copy's.
    if (existsSync(join(app, "orders.json"))) expect(readFileSync(join(app, "orders.json"), "utf8").trim()).toBe("[]");
  } finally {
    // The programs are closed before their folder is removed, since files in use can't be deleted
    // on Windows. The retries help with those that are let go late.
    await programs.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}, 600_000);

/** Each broken part has a sound one beside it. */
const club = {
  "index.html": `<title>Club</title><h1>Club</h1><img src="net.svg"><a href="events.html">Events</a> <a href="book.html">Book</a>
    <button id="count">Count the days</button> <button id="dead">House rules</button> <button id="less">Less</button> <button id="more">More</button> <output>1</output> <i id="days"></i>
    <script>
      let many = 1;
      const show = (number) => (document.querySelector("output").textContent = many = number);
      more.onclick = () => show(many + 1);
      less.onclick = () => show(Math.max(1, many - 1));
      count.onclick = () => (days.outerHTML = "5 days");
    </script>`,
  "events.html": `<title>Events</title><h1>Events</h1><article><h2>Summer cup</h2><a href="cup.html">Read more</a></article><article><h2>Night of lights</h2><a href="cup.html">Read more</a></article>
    <article><h2>Junior camp</h2><a href="camp.html">Read more</a></article>`,
  "cup.html": "<title>Cup</title><h1>Summer cup</h1>", "night.html": "<title>Night</title><h1>Night of lights</h1>", "camp.html": "<title>Camp</title><h1>Junior camp</h1>",
  "book.html": `<title>Book</title><h1>Book</h1><form action="thanks.html"><input name="player"><input type="tel" name="phone"><input id="partner"><button>Book</button></form>`,
  "thanks.html": "<title>Thanks</title><h1>Thank you</h1>",
};

// The site is plain HTML without a package.json, so these faults have to show in the browser.
test("notices what fails without an error, or only the second time", async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-tester-")));
  const programs = new RunningPrograms(join(folder, "running"));
  const app = join(folder, "app");
  mkdirSync(app);
  for (const [name, text] of Object.entries(club)) writeFileSync(join(app, name), text);
  try {
    const { faults } = await tryCopy({ programs, maps: new AppMaps(), chromiumFlags: [], trials: join(folder, "trials") }, app);
    // The field "partner" has an id but no name, so the browser doesn't send it. The first press
    // of "Count the days" replaces the element that the script knows as days, so the second one
    // fails. "Less" changes nothing while the number is 1, yet it isn't in this list, and neither
    // are the sound links to the cup and the camp.
    expect(faults.map(({ title }) => title).toSorted()).toEqual([
      "A picture is missing: /net.svg",
      "The form with “Book” loses what is typed into “partner”: other fields arrive, this one doesn't",
      "“Count the days” works only once. The second time: ReferenceError: days is not defined",
      "“House rules” does nothing: nothing is sent, and the page stays as it was",
      "“Night of lights” leads to the page of “Summer cup”",
    ]);
  } finally {
    await programs.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}, 180_000);

/**
 * The source of a server, in which OTHER stands for the port of the outside listener. The escaped
 * backticks and dollar signs belong to the server's own templates and aren't filled in here. It
 * connects once as it starts, like an app with a database, and then again by mail, by curl and
 * through that first connection, depending on the button. "/save" writes a file in its working
 * directory.
 */
const mailer = `
  const http = require("node:http"), { connect } = require("node:net"), { execFile } = require("node:child_process"), { writeFileSync } = require("node:fs");
  const database = connect(OTHER, "localhost").on("error", () => {});
  const post = (path) => \`fetch("\${path}", { method: "POST" }).then((answer) => answer.json())\`;
  http.createServer((request, response) => {
    if (request.url === "/") return response.writeHead(200, { "content-type": "text/html" }).end(\`<h1>Orders</h1><button onclick='\${post("/mail")}'>Send the bill</button>
      <button onclick='\${post("/curl")}'>Tell the bank</button> <button onclick='\${post("/save")}'>Delete all orders</button>
      <button onclick='\${post("/members")}'>Delete all members</button> <a href="http://localhost:OTHER/">Pay</a>\`);
    if (request.method !== "POST") return response.writeHead(404).end();
    const answer = (error) => response.writeHead(error ? 500 : 200).end(JSON.stringify({ error: String(error) }));
    if (request.url === "/mail") return void connect(OTHER, "localhost").on("connect", () => answer()).on("error", answer);
    if (request.url === "/curl") return void execFile("curl", ["http://localhost:OTHER/"], answer);
    if (request.url === "/members") return void database.write("delete", answer);
    writeFileSync("orders.txt", "none");
    answer();
  }).listen(process.env.PORT);`;

test("lets nothing leave the copy, and leaves the owner's records alone", async () => {
  const folder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-tester-")));
  const programs = new RunningPrograms(join(folder, "running"));
  // Counts connections that get through to the outside listener; the test expects none.
  let reached = 0;
  const outside = createServer((socket) => {
    reached += 1;
    socket.destroy();
  });
  // Port 0 lets the system choose a free one, which is known once the server listens.
  await new Promise<void>((done) => outside.listen(0, done));
  const { port } = outside.address() as AddressInfo;
  const app = join(folder, "app");
  mkdirSync(app);
  writeFileSync(join(app, "package.json"), '{ "scripts": { "start": "node server.js" } }');
  writeFileSync(join(app, "server.js"), mailer.replaceAll("OTHER", String(port)));
  writeFileSync(join(app, "orders.txt"), "42 orders");
  try {
    const trial = await tryCopy({ programs, maps: new AppMaps(), chromiumFlags: [], trials: join(folder, "trials") }, app);
    // Three of the four buttons can't do their work here, but that is the doing of the test and
    // not of the app. They are expected under untried, with their reasons, and not as faults.
    expect(trial).toMatchObject({ pages: ["/"], buttons: 4, faults: [] });
    expect(trial.untried.map(({ part, reason }) => `${part}: ${reason}`)).toEqual([
      `“Send the bill”: it wants to reach localhost:${port}, which a test may not`, expect.stringMatching(/^“Tell the bank”: it wants to reach .*curl/),
      `“Delete all members”: it needs localhost:${port}`,
    ]);
    // "Delete all orders" does run, but in the copy: the owner's file still holds its 42 orders.
    expect([reached, readFileSync(join(app, "orders.txt"), "utf8")]).toEqual([0, "42 orders"]);
    // The outside listener belongs to this very process, so its port is served from the working
    // directory and not from the app's folder.
    expect([await isServedFrom(process.cwd(), port), await isServedFrom(app, port)]).toEqual([true, false]);
  } finally {
    outside.close();
    await programs.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}, 180_000);
