/** After Effects stays open, and its own end tells nothing of a script. Its language knows files by `File`, and has no console. */
const { existsSync, readFileSync, writeFileSync } = require("node:fs");
const { runInNewContext } = require("node:vm");

class File {
  constructor(path) {
    this.path = path;
  }
  get exists() {
    return existsSync(this.path);
  }
  open() {
    this.text = "";
    return true;
  }
  write(text) {
    this.text += text;
  }
  close() {
    writeFileSync(this.path, this.text);
  }
}

const stayOpen = setInterval(() => {}, 1000);
const variables = {};
const app = { project: { file: null, numItems: 0, close() {} }, quit: () => clearInterval(stayOpen) };
const $ = { getenv: (name) => variables[name] ?? null, setenv: (name, value) => (variables[name] = value) };
runInNewContext(readFileSync(process.argv[process.argv.indexOf("-r") + 1], "utf8"), { $, File, app, CloseOptions: {} });
