import { webcrypto } from "node:crypto";
import type { Socket } from "node:net";

/**
 * Takes what phones send. One that has lost its connection before the answer came sends the same again: that is taken only
 * once, and the phone hears how the first went. Two phones may well send the same.
 */
export function createTaker<Answer>() {
  const unheard = new Map<string, Promise<Answer>>();

  return async function takeOnce(
    phone: string,
    connection: Socket,
    body: Buffer,
    take: () => Promise<Answer>,
  ): Promise<Answer> {
    const digest = Buffer.from(await webcrypto.subtle.digest("SHA-256", body)).toString("hex");
    const sent = `${phone} ${digest}`;
    const taken = unheard.get(sent) ?? take();
    unheard.set(sent, taken);
    const answer = await taken;
    // A phone that has its answer ends the connection in good order. Of a lost one the host may hear nothing for minutes.
    connection.once("end", () => unheard.delete(sent));
    return answer;
  };
}
