// Looks into a Word document as another program would.

import { inflateRawSync } from "node:zlib";
import type { Page } from "playwright-core";

/** The files of a zip archive, by its directory. */
function unzip(bytes: Uint8Array): Map<string, Buffer> {
  const zip = Buffer.from(bytes);
  const files = new Map<string, Buffer>();
  // The record that closes an archive is found from the back; at its byte 16 stands the offset of
  // the directory.
  let entry = zip.readUInt32LE(zip.lastIndexOf("PK\x05\x06") + 16);
  // Entries follow one another without a gap, so the first four bytes that aren't an entry's
  // signature end the loop.
  while (zip.toString("latin1", entry, entry + 4) === "PK\x01\x02") {
    // The fixed part of an entry takes 46 bytes, then come name, extra field and comment. An entry
    // at 1000 with a name of 17 bytes has its nameEnd at 1063.
    const nameEnd = entry + 46 + zip.readUInt16LE(entry + 28);
    const header = zip.readUInt32LE(entry + 42);
    // The local header has lengths of its own for name and extra field, and its extra field may
    // differ from the directory's, so the start of the data is worked out from here.
    const start = header + 30 + zip.readUInt16LE(header + 26) + zip.readUInt16LE(header + 28);
    // The compressed size is taken from the directory, because a local header may say 0 when the
    // size was written after the data.
    const data = zip.subarray(start, start + zip.readUInt32LE(entry + 20));
    // Method 0 means stored bytes; any other is read as raw deflate, which has no zlib header.
    files.set(
      zip.toString("utf8", entry + 46, nameEnd),
      zip.readUInt16LE(entry + 10) ? inflateRawSync(data) : data,
    );
    entry = nameEnd + zip.readUInt16LE(entry + 30) + zip.readUInt16LE(entry + 32);
  }
  return files;
}

/** The order that the format demands of those children that our documents have. Word refuses a file over it. */
const orders: Record<string, string> = {
  "w:pPr": "pStyle keepNext bidi spacing jc rPr sectPr",
  "w:rPr": "rFonts b bCs color sz szCs rtl",
  "w:sectPr": "pgSz pgMar pgNumType docGrid",
  "w:tbl": "tblPr tblGrid tr",
  "w:tblPr": "bidiVisual tblW tblBorders tblLook",
  "w:tcPr": "tcW tcMar",
  "w:tc": "tcPr p",
  "wp:inline": "extent effectExtent docPr cNvGraphicFramePr graphic",
  "wps:wsp": "cNvPr cNvSpPr spPr txbx bodyPr",
  "wps:spPr": "xfrm prstGeom solidFill ln",
  "a:ln": "noFill solidFill tailEnd",
};

/** Runs in a page, for its strict XML parser. */
function readParts([parts, orders]: readonly [Record<string, string>, Record<string, string>]) {
  const parsed = new Map<string, Document>();
  for (const [name, xml] of Object.entries(parts)) {
    parsed.set(name, new DOMParser().parseFromString(xml, "application/xml"));
    // The parser doesn't throw on malformed XML but returns a document that has this element in
    // it.
    const error = parsed.get(name)?.querySelector("parsererror");
    if (error) throw new Error(`${name}: ${error.textContent}`);
  }
  const body = parsed.get("word/document.xml")!.querySelector("body")!;
  // This matches the name with its prefix, at any depth, while the querySelector calls go by the
  // local name alone.
  const all = (root: Element, tag: string) => [...root.getElementsByTagName(tag)];
  for (const [parent, order] of Object.entries(orders)) {
    const places = order.split(" ");
    for (const element of all(body, parent)) {
      // A child that the list doesn't name gets -1, which fails below as well.
      const found = Array.from(element.children, ({ localName }) => places.indexOf(localName));
      // Equal places pass, as with several paragraphs in a cell. In w:pPr a jc before a spacing
      // gives [4, 3], and 3 < 4 throws.
      if (found.some((place, index) => place < (found[index - 1] ?? 0)))
        throw new Error(`Out of order: ${element.outerHTML.slice(0, 1000)}`);
    }
  }
  const words = (root: Element) => all(root, "w:t").map(({ textContent }) => textContent);

  function describe(element: Element): string {
    // A cell with the texts a and b, followed by one with c, reads "a,b|c", because joining turns
    // the inner arrays into text with commas.
    const rows = all(element, "w:tr").map((row) => all(row, "w:tc").map(words).join("|"));
    if (rows.length > 0) return `table ${rows.join(" / ")}`;
    // The same drawing is there twice, for newer and older readers. It counts as a diagram when
    // both hold the same text, and the words come from the first alone, so they don't appear
    // double.
    const [canvas, group] = ["Choice wpc", "Fallback wgp"].map((holder) => element.querySelector(holder));
    if (canvas && group?.textContent === canvas.textContent) return `diagram ${words(canvas).join("|")}`;
    // Sizes are in EMU, 9525 to a pixel at 96 dpi: a cx of 3810000 reads 400.
    const extent = element.querySelector("extent");
    if (extent)
      return `picture ${["cx", "cy"].map((side) => Number(extent.getAttribute(side)) / 9525).join("x")}`;
    const style = element.querySelector("pStyle")?.getAttribute("w:val");
    // One break anywhere in the paragraph puts a line break between all its texts.
    const breaks = element.querySelector("br") ? "\n" : "";
    return (style ? `${style} ` : "") + words(element).join(breaks);
  }

  // The outline leaves out the last child of the body, where the format keeps the properties of
  // the last section.
  return {
    /** One line for each paragraph and table. */
    outline: [...body.children].slice(0, -1).map(describe),
    fromRight: [...body.children]
      .filter((element) => element.querySelector(":scope > * > :is(bidi, bidiVisual):not([*|val=false])"))
      .map(describe),
    drawingIds: [...all(body, "wp:docPr"), ...all(body, "wps:cNvPr")].map((one) => one.getAttribute("id")),
    /** The width of each section's. */
    papers: all(body, "w:pgSz").map((paper) => Number(paper.getAttribute("w:w"))),
  };
}

/** Fails when a part of the file is not well-formed, or not in order. */
export async function readWordFile(page: Page, bytes: Uint8Array) {
  const files = [...unzip(bytes)];
  const parts = files
    .filter(([name]) => /\.(xml|rels)$/.test(name))
    .map(([name, data]) => [name, String(data)]);
  const pictures = files.filter(([name]) => name.endsWith(".png")).map(([, data]) => data);
  // The function runs in the page and can't see this module's variables, so the orders travel as
  // an argument.
  return { ...(await page.evaluate(readParts, [Object.fromEntries(parts), orders] as const)), pictures };
}
