/*
 * Tests the page links through real web sockets: who gets a connection, and which of two documents
 * on the same address hears which message.
 */
import { once } from "node:events";
import { expect, test } from "vitest";
import { WebSocket } from "ws";
import type { ToPage } from "./messages.ts";
import { listenForPages } from "./pageLinks.ts";

async function connect(address: string): Promise<WebSocket> {
  const socket = new WebSocket(address);
  // Rejects if the socket reports an error first, which lets a test expect a refused connection.
  await once(socket, "open");
  return socket;
}

test("only who knows a page's address gets in, and only from this machine", async () => {
  const { address } = (await listenForPages()).open(() => {});
  const { origin, hostname } = new URL(address);
  expect(hostname).toBe("127.0.0.1");
  // The path "/" belongs to no page, so the server turns the handshake down with status 401.
  await expect(connect(`${origin}/`)).rejects.toThrow("401");
  (await connect(address)).close();
});

test("an answer goes to the document that asked, not to the one that took its place", async () => {
  const answers: ((message: ToPage) => void)[] = [];
  const link = (await listenForPages()).open((_message, answer) => answers.push(answer));
  const before = await connect(link.address);
  before.send('["invoke",1,"slow",[]]');
  await expect.poll(() => answers.length).toBe(1);
  const after = await connect(link.address);
  const heard: string[] = [];
  before.on("message", (text) => heard.push(`before ${text}`));
  after.on("message", (text) => heard.push(`after ${text}`));
  // This callback was made for the first socket and stays bound to it, while link.send goes to the
  // newest one.
  answers[0]!(["result", 1, "old"]);
  link.send(["event", "new", []]);
  // Messages on two sockets arrive in no fixed order, so they are sorted before comparing.
  await expect.poll(() => heard.sort()).toEqual(['after ["event","new",[]]', 'before ["result",1,"old"]']);
  before.close();
  after.close();
});
