/**
 * Loaded into the host before its own code: what it would ask of the internet's services, the test world answers. Only their addresses and the
 * encryption are left out; who is called, and with what, stays as it is.
 */
const http = require("node:http");
const https = require("node:https");
const { syncBuiltinESMExports } = require("node:module");

https.request = ({ host, pathname, search }, { lookup: _lookup, ...options }, onAnswer) => http.request({
  ...options, host: "127.0.0.1", port: process.env.TEST_SERVICES_PORT, path: pathname + search, headers: { ...options.headers, host },
}, onAnswer);
syncBuiltinESMExports();
