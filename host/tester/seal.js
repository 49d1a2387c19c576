// Runs first in each Node process of a copied app. The app may do there whatever it likes, but nothing that it does reaches anybody: it
// connects only to its own servers, and once the file "shut" lies in the trial's folder, it starts no other program.
{
  const { appendFileSync, existsSync, writeFileSync } = require("node:fs");
  const { basename, join } = require("node:path");
  const { syncBuiltinESMExports } = require("node:module");
  const net = require("node:net");
  const programs = require("node:child_process");

  const markOf = (place) => join(__dirname, `own-${encodeURIComponent(String(place)).slice(-200)}`);
  const isShut = () => existsSync(join(__dirname, "shut"));
  const refuse = (place) => {
    appendFileSync(join(__dirname, "refused"), `${place}\n`);
    return Object.assign(new Error(`connect ECONNREFUSED ${place}`), { code: "ECONNREFUSED", syscall: "connect" });
  };

  const { listen } = net.Server.prototype;
  net.Server.prototype.listen = function (...given) {
    this.once("listening", () => {
      const address = this.address();
      if (address) writeFileSync(markOf(address.port ?? address), "");
    });
    return listen.apply(this, given);
  };

  /** Next.js prepares styles in programs of their own, which tell it so at a port that no Node process has opened. */
  const isTold = (port) => /[\\/]\.next[\\/].*\[turbopack-node\]/.test(process.argv[1] ?? "") && process.argv[2] === String(port);

  const { connect } = net.Socket.prototype;
  net.Socket.prototype.connect = function (...given) {
    const [options] = Array.isArray(given[0]) ? given[0] : net._normalizeArgs(given);
    const { path, port, host = "localhost" } = options;
    const isHere = path !== undefined || /^(?:localhost|127\.\d+\.\d+\.\d+|::1|0\.0\.0\.0|::)$/.test(host);
    // Also while the app starts: what it opens then, such as its database, would stay open.
    if (isHere && (existsSync(markOf(path ?? port)) || isTold(port))) return connect.apply(this, given);
    const error = refuse(path ?? `${host}:${port}`);
    process.nextTick(() => this.destroy(error));
    return this;
  };

  /** Node's own programs are sealed as well, and those of packages build pages. */
  const isOurs = (file) => file === process.execPath || /^node(?:\.exe)?$/i.test(basename(String(file))) || /[\\/]node_modules[\\/]/.test(String(file));
  /** Many an app gives its programs other options, or surroundings of their own. */
  const withSeal = (variables = []) => {
    const name = "NODE_OPTIONS=";
    const seal = `--require ${JSON.stringify(__filename)}`;
    const given = variables.findLast((variable) => variable.startsWith(name))?.slice(name.length) ?? "";
    return given.includes(seal) ? variables : [...variables.filter((variable) => !variable.startsWith(name)), `${name}${seal} ${given}`];
  };
  const { spawn } = programs.ChildProcess.prototype;
  programs.ChildProcess.prototype.spawn = function (options) {
    const sealed = { ...options, envPairs: withSeal(options.envPairs) };
    if (!isShut() || isOurs(options.file)) return spawn.call(this, sealed);
    refuse(options.file);
    return spawn.call(this, { ...sealed, file: join(__dirname, "none") });
  };
  for (const name of ["execFileSync", "execSync", "spawnSync"]) {
    const run = programs[name];
    programs[name] = (file, ...given) => {
      if (isShut() && !isOurs(file)) throw refuse(file);
      return run(file, ...given);
    };
  }
  syncBuiltinESMExports();
}
