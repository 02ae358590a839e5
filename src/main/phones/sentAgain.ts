import { webcrypto } from "node:crypto";
import type { Socket } from "node:net";

/**
 * Takes what phones send. One that has lost its connection before the answer came sends the same again: that is taken only
 * once, and this time the phone hears how the first went.
 */
export function createTaker<Answer>() {
  const unheard = new Map<string, Promise<Answer>>();

  return async function takeOnce(phone: Socket, body: Buffer, take: () => Promise<Answer>): Promise<Answer> {
    const digest = Buffer.from(await webcrypto.subtle.digest("SHA-256", body)).toString("hex");
    const taken = unheard.get(digest) ?? take();
    unheard.delete(digest);

    let answered = false;
    const lost = () => {
      phone.off("end", ended).off("close", lost);
      unheard.set(digest, taken);
    };
    /** A phone that has its answer ends the connection in good order. */
    const ended = () => (answered ? void phone.off("close", lost) : lost());
    phone.once("end", ended).once("close", lost);
    if (phone.readableEnded || phone.destroyed) lost();

    const answer = await taken;
    answered = true;
    return answer;
  };
}
