// Loaded into a tested host in the place of the network: whatever it fetches is a red GIF of 16 x 12.
const gif = Buffer.from("R0lGODlhEAAMAPAAAP8AAAAAACH5BAAAAAAALAAAAAAQAAwAAAIMhI+py+0Po5y02msKADs=", "base64");
globalThis.fetch = async () => new Response(gif, { headers: { "content-type": "image/gif" } });
