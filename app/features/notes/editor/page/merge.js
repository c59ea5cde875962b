// What others have written. Lines are what they change.
'use strict';

const {TextSelection} = require('prosemirror-state');

/** How far a line may have moved to be found again. */
const FAR = 100;

const hasSameWords = (one, other) => one.type === other.type && one.content.eq(other.content);

/** Whether one may have become the other: half of the shorter text is at both ends of the longer one. */
function isAlike(one, other) {
  const [text, longer] = [one.textContent, other.textContent].sort((a, b) => a.length - b.length);
  if (one.type !== other.type || !text) return one.type === other.type && !longer;
  let start = 0;
  while (start < text.length && text[start] === longer[start]) ++start;
  let end = 0;
  while (end < text.length - start && text.at(-1 - end) === longer.at(-1 - end)) ++end;
  return 2 * (start + end) >= text.length;
}

function distanceTo(line, lines, from) {
  const end = Math.min(from + FAR, lines.length);
  for (let i = from; i < end; ++i) if (hasSameWords(line, lines[i])) return i - from;
  return Infinity;
}

/**
 * For each line of `before`, and for the end behind them: the lines that have come in front of it, and
 * what it has become; null when it has gone.
 */
function changesOf(before, after) {
  let next = 0;  // of `after`
  const changes = before.map((line, i) => {
    if (next === after.length) return {added: [], line: null};
    const forward = distanceTo(line, after, next);
    const backward = forward ? distanceTo(after[next], before, i) : 0;
    const isReplaced = forward === Infinity && backward === Infinity && isAlike(line, after[next]);
    if (!isReplaced && (forward === Infinity || backward < forward)) return {added: [], line: null};
    const place = next + (isReplaced ? 0 : forward);
    const added = after.slice(next, place);
    next = place + 1;
    return {added, line: after[place]};
  });
  return [...changes, {added: after.slice(next), line: null}];
}

function changeLine(tr, pos, before, after) {
  if (!before.isTextblock) return void tr.replaceWith(pos, pos + before.nodeSize, after);
  if (!before.hasMarkup(after.type, after.attrs)) tr.setNodeMarkup(pos, null, after.attrs);
  const start = before.content.findDiffStart(after.content);
  if (start === null) return;
  const {a, b} = before.content.findDiffEnd(after.content);
  const overlap = Math.max(start - Math.min(a, b), 0);
  tr.replace(pos + 1 + start, pos + 1 + a + overlap, after.slice(start, b + overlap));
}

/** Makes them the text. What is the same stays, with the caret in it. */
function changeTo(tr, lines) {
  const before = tr.doc.content.content;
  const {$anchor, $head} = tr.selection;
  let [from, to] = [0, 0];  // of the lines that have gone, in whose place others come
  changesOf(before, lines).forEach(({added, line}, i) => {
    const former = before[i];
    if (former && !line) return void (to += former.nodeSize);
    if (from < to || added.length) tr.replaceWith(from, to, added);
    from += added.reduce((sum, {nodeSize}) => sum + nodeSize, 0);
    if (line && !line.eq(former)) changeLine(tr, from, former, line);
    from = to = from + (line ? line.nodeSize : 0);
  });
  // In front of what they have written behind the caret.
  const moved = ({pos, parentOffset}) => tr.doc.resolve(tr.mapping.map(pos, parentOffset ? -1 : 1));
  return tr.setSelection(TextSelection.between(moved($anchor), moved($head)));
}

module.exports = {changeTo};
