/** How much of the room the last part may take before it gives way itself. */
const SHARE_OF_LAST = 2 / 3;
const MOST_SPARE = 40;

interface Cut {
  /** The part in which the left out text begins, and where in it. */
  part: number;
  from: number;
  /** Where in the last part it ends. */
  to: number;
}

let observer: ResizeObserver | undefined;
/** What measures. Each new one would make every later change of the page slower until it is collected. */
let range: Range | undefined;
/** Made when it is first needed: the window would wait for it. */
let characters: Intl.Segmenter | undefined;

/** Leaves out the middle of a text while it is wider than its box; selected and copied, it is still whole. The box
 * holds an element for each part of the text, and must not get its width from them. Returns what ends it. */
export function keepInOneLine(box: HTMLElement): () => void {
  // It also tells of a box that is new, and of all before they are drawn.
  observer ??= new ResizeObserver((changes) => fit(changes.map(({ target }) => target as HTMLElement)));
  observer.observe(box);
  return () => observer!.unobserve(box);
}

/** First all are measured, then all are changed: a long list is laid out once. `spare` is room to leave empty. */
function fit(boxes: HTMLElement[], spare = 0) {
  for (const part of boxes.flatMap((box) => [...box.children]))
    if (part.childElementCount > 0) part.textContent = part.textContent;
  const cuts = boxes.map((box) => findCut(box, spare));
  boxes.forEach((box, at) => cuts[at] && leaveOut(box, cuts[at]));
  // Arabic letters change their width with their neighbours.
  const tooLong = boxes.filter((box, at) => cuts[at] && isTooLong(box));
  if (tooLong.length > 0 && spare < MOST_SPARE) fit(tooLong, spare + 8);
  // Letters that are shown for the first time may still get their font, and another width.
  if (document.fonts.status === "loading") void document.fonts.ready.then(() => fit(boxes));
}

/** By fractions of a pixel, which its scrollWidth rounds up. */
function isTooLong(box: HTMLElement): boolean {
  const end = box.lastElementChild?.getBoundingClientRect().right ?? 0;
  return end > box.getBoundingClientRect().right + 0.1;
}

function findCut(box: HTMLElement, spare: number): Cut | null {
  if (!isTooLong(box)) return null;
  const texts = [...box.children].map((part) => part.firstChild as Text);
  const widths = texts.map((text) => widthUntil(text, text.length));
  const last = texts.length - 1;
  // "…" is a little narrower than its letters are high.
  let room = box.clientWidth - parseFloat(getComputedStyle(box).fontSize) - spare;

  const ends = characterEnds(texts[last]!);
  const widthAfter = (end: number) => widths[last]! - widthUntil(texts[last]!, end);
  const to = ends[countLeading(ends, (end) => widthAfter(end) > room * SHARE_OF_LAST)]!;
  room -= widthAfter(to);

  let part = 0;
  for (; part < last && widths[part]! <= room; part++) room -= widths[part]!;
  const begins = characterEnds(texts[part]!);
  const from = begins[countLeading(begins, (end) => widthUntil(texts[part]!, end) <= room) - 1] ?? 0;
  return { part, from: part === last ? Math.min(from, to) : from, to };
}

function leaveOut(box: HTMLElement, { part, from, to }: Cut) {
  const parts = [...box.children].slice(part);
  parts.forEach((element, at) => {
    const text = element.textContent!;
    const begin = at === 0 ? from : 0;
    const end = at === parts.length - 1 ? to : text.length;
    element.replaceChildren(
      ...(at === 0 ? [span("shortened", text.slice(0, begin))] : []),
      span("left-out", text.slice(begin, end)),
      text.slice(end),
    );
  });
}

function span(className: string, text: string) {
  const element = document.createElement("span");
  element.className = className;
  element.textContent = text;
  return element;
}

/** 0 and the end of each character as people see it: an emoji may be made of many. */
function characterEnds({ data }: Text): number[] {
  characters ??= new Intl.Segmenter();
  return [0, ...Array.from(characters.segment(data), ({ index, segment }) => index + segment.length)];
}

function widthUntil(text: Text, end: number): number {
  range ??= document.createRange();
  range.setStart(text, 0);
  range.setEnd(text, end);
  // Where writing directions mix, they are several.
  return [...range.getClientRects()].reduce((sum, { width }) => sum + width, 0);
}

/** How many values at the beginning of a list hold, where none holds after the first that doesn't. */
function countLeading(values: number[], holds: (value: number) => boolean): number {
  let low = 0;
  let high = values.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(values[middle]!)) low = middle + 1;
    else high = middle;
  }
  return low;
}
