import { currentLanguage, text } from "../../language.ts";

// These ask for the markup that `markup.ts` reads.

const zh = {
  demands: [
    "请只根据这些白板照片转写其中的内容，不要解释，不要开场白。",
    "只输出 HTML 标签：不要渲染成页面，不要代码块，不要 html、head、body、div。",
    '每张照片用一对 article，data-page 按照片顺序从 1 开始：<article data-page="1"></article>',
    "只写图里有的内容，不要添加；把标签里的占位文字换成图里的文字。",
    '句子写成 <p>句子</p>；公式单独写成 <p data-kind="formula">公式</p>；不要美元符号，不要 LaTeX。',
    "真正的表格写成 <table><tr><td>单元格</td><td>单元格</td></tr></table>",
    '一条直线流程写成一个 <flow><node shape="rect">框内文字</node><arrow>箭头上的文字</arrow><node shape="circle">框内文字</node></flow>；每个框是一个 node，shape 只能是 circle、triangle、rect、diamond；两个框之间一个 arrow，没有文字就留空。',
    '从一个框分出的去向，在 flow 结束之后写成 <branch from="起点框的文字"><arm label="箭头上的文字">终点框的文字</arm></branch>，每个去向一个 arm；已经出现过的框不要再写。',
    "互不相连的每条流程各写一个 flow。",
    '认不出的部分写成 <figure box="x,y,宽,高">附近的文字</figure>，四个数用逗号分隔，都是占这张照片的比例，从 0 到 1；附近没有文字就留空。',
  ],
  followOn: "这些只是新粘贴的照片。不要重复上一条回复。data-page 仍然从 1 开始。",
};

const en = {
  demands: [
    "Transcribe these whiteboard photos, from the photos alone. No explanation, no opening words.",
    "Output HTML tags only: no rendered page, no code fence, no html, head, body or div.",
    'One article pair for each photo, with data-page counting the photos from 1: <article data-page="1"></article>',
    "Write only what the picture holds and add nothing. Replace the placeholder words inside the tags with the words of the picture.",
    'A sentence is <p>sentence</p>. A formula stands on its own as <p data-kind="formula">formula</p>, in Unicode: no dollar signs, no LaTeX.',
    "A real grid is <table><tr><td>cell</td><td>cell</td></tr></table>",
    'A straight chain is one <flow><node shape="rect">words in the box</node><arrow>words on the arrow</arrow><node shape="circle">words in the box</node></flow>. Every box is a node whose shape is only circle, triangle, rect or diamond. Put one arrow between two boxes, empty when it has no words.',
    'The ways out of one box come after the end of the flow, as <branch from="words of the starting box"><arm label="words on the arrow">words of the destination</arm></branch> with one arm for each destination. Do not write a box again that has already appeared.',
    "Every chain that is not connected to the others is a flow of its own.",
    'What cannot be read is <figure box="x,y,width,height">words nearby</figure>: four comma-separated numbers, fractions from 0 to 1 of that photo. Leave it empty when no words are near.',
  ],
  followOn:
    "These are newly pasted photos only. Do not repeat the previous reply. data-page still starts at 1.",
};

const bg = {
  demands: [
    "Препиши тези снимки на бяла дъска само по самите снимки. Без обяснения и без уводни думи.",
    "Изведи само HTML тагове: без визуализирана страница, без блок с код, без html, head, body и div.",
    'По една двойка article за всяка снимка, като data-page брои снимките от 1: <article data-page="1"></article>',
    "Пиши само това, което е на снимката, и не добавяй нищо. Замени примерните думи в таговете с думите от снимката.",
    'Изречение е <p>изречение</p>. Формулата е отделно, като <p data-kind="formula">формула</p>: без знаци за долар и без LaTeX.',
    "Истинска таблица е <table><tr><td>клетка</td><td>клетка</td></tr></table>",
    'Права верига е един <flow><node shape="rect">думи в блока</node><arrow>думи върху стрелката</arrow><node shape="circle">думи в блока</node></flow>. Всеки блок е node, чийто shape е само circle, triangle, rect или diamond. Между два блока има един arrow, празен, ако няма думи.',
    'Изходите от един блок идват след края на flow като <branch from="думи на началния блок"><arm label="думи върху стрелката">думи на целта</arm></branch>, с по един arm за всяка цел. Не пиши отново блок, който вече се е появил.',
    "Всяка верига, която не е свързана с другите, е отделен flow.",
    'Което не се чете, е <figure box="x,y,ширина,височина">думи наблизо</figure>: четири числа, разделени със запетаи, части от 0 до 1 от тази снимка, с десетична точка. Остави го празно, ако наблизо няма думи.',
  ],
  followOn:
    "Това са само новопоставените снимки. Не повтаряй предишния отговор. data-page отново започва от 1.",
};

/** For whichever chat service is chosen. `followOn` is for the requests after the first of one transcript. */
export function doubaoPrompt(followOn: boolean): string {
  const language = currentLanguage();
  const wording = language === "en" ? en : language === "bg" ? bg : zh;
  return [...wording.demands, text("ai_answer.reply_marks"), ...(followOn ? [wording.followOn] : [])].join(
    "\n",
  );
}
