// What several people have made of one text. Lines are what they change.
'use strict';

const {Fragment} = require('prosemirror-model');
const {LINE} = require('note');

/** To find the fewest of more would take long; then each line counts as written anew. */
const MOST_CHANGES = 1000;
/** How many lines may have come in front of one that has changed. */
const FAR = 100;

const hasSameWords = (one, other) => one.type === other?.type && one.content.eq(other.content);

/** Words, and the signs between them. "10:30" is one word, but Chinese is taken sign by sign. */
const PARTS = /(?=[\p{L}\p{N}])[^\s\p{Script=Han}]+(?<=[\p{L}\p{N}])|[^]/gu;
const isLetter = part => /[\p{L}\p{N}]/u.test(part);
const isWord = part => isLetter(part) && !/\p{Script=Han}/u.test(part);

const wordsOfLines = new WeakMap();
function wordsOf(line) {
  if (!wordsOfLines.has(line)) {
    const text = line.textBetween(0, line.content.size, '\n');  // between the cells of a table
    wordsOfLines.set(line, new Set(text.match(PARTS)?.filter(isLetter)));
  }
  return wordsOfLines.get(line);
}

/**
 * Whether one may have become the other: that has half of its words, or of its letters at both ends. Of two that
 * are close, the longer one counts.
 */
function isAlike(one, other, isClose) {
  const [shorter, longer] = [one, other].sort((a, b) => a.textContent.length - b.textContent.length);
  const [text, rest] = [shorter.textContent, longer.textContent];
  if (one.type !== other.type || !text) return one.type === other.type && !rest;
  let start = 0;
  while (start < text.length && text[start] === rest[start]) ++start;
  let end = 0;
  while (end < text.length - start && text.at(-1 - end) === rest.at(-1 - end)) ++end;
  const whole = isClose ? longer : shorter;
  if (2 * (start + end) >= whole.textContent.length) return true;
  const common = [...wordsOf(shorter)].filter(word => wordsOf(longer).has(word));
  return common.length > 0 && 2 * common.join('').length >= [...wordsOf(whole)].join('').length;
}

/**
 * The first line that both have with the same words, its places in the one and the other, and the `next` such
 * line; the last one is the end of both. They are those that the fewest changes leave: else a blank line that
 * has been filled would be found again in a later blank one, and all between them would seem to have gone.
 */
function commonOf(before, after, isSame = hasSameWords) {
  const end = {i: before.length, j: after.length};
  // From the end: how many lines of `before` lie behind the furthest place that so many changes lead to. The key
  // is how many more these are than those of `after`.
  const reached = new Map([[1, {count: 0, common: end}]]);
  for (let changes = 0; changes < MOST_CHANGES; ++changes) {
    for (let more = -changes; more <= changes; more += 2) {
      const [added, gone] = [reached.get(more + 1), reached.get(more - 1)];
      let {count, common} = !gone || added?.count > gone.count ? added : {...gone, count: gone.count + 1};
      for (;; ++count) {
        const [i, j] = [before.length - count - 1, after.length - count - 1 + more];
        if (i < 0 && j < 0) return common;
        if (i < 0 || j < 0 || !isSame(before[i], after[j])) break;
        common = {i, j, next: common};
      }
      reached.set(more, {count, common});
    }
  }
  return end;
}

/**
 * What the line has become: the first close one, or else the first alike. It is none of the other `texts` of
 * before, which has only been moved there.
 */
function placeOfAlike(line, texts, lines, from, end) {
  const isMoved = ({textContent}) => textContent !== line.textContent && texts.has(textContent);
  const others = lines.slice(from, Math.min(end, from + FAR));
  const placeOf = isClose => others.findIndex(other => isAlike(line, other, isClose) && !isMoved(other));
  const close = placeOf(true);
  const place = close < 0 ? placeOf(false) : close;
  return place < 0 ? place : from + place;
}

/**
 * For each line of `before`, and for the end behind them: the lines that have come in front of it, and
 * what it has become; null when it has gone.
 */
function changesOf(before, after) {
  let common = commonOf(before, after);
  const texts = new Set(before.map(({textContent}) => textContent));
  let next = 0;  // of `after`
  const changes = before.map((line, i) => {
    let place = common.j;
    if (i === common.i) common = common.next;
    else place = placeOfAlike(line, texts, after, next, common.j);
    if (place < 0) return {added: [], line: null};
    const added = after.slice(next, place);
    next = place + 1;
    return {added, line: after[place]};
  });
  return [...changes, {added: after.slice(next), line: null}];
}

/** The cells of a table, in which each has written elsewhere; null where somebody has made others. */
function mergedParts(block, ours, theirs) {
  const parts = block.content.content.map((part, i) => {
    const both = [ours.maybeChild(i), theirs.maybeChild(i)];
    return both.every(each => each?.type === part.type) ? mergedLine(part, ...both) : undefined;
  });
  const hasOthers = [ours, theirs].some(({childCount}) => childCount !== parts.length);
  return hasOthers || parts.includes(undefined) ? null : Fragment.from(parts);
}

const partsOf = ({content}) => content.content.flatMap(node => !node.isText ? [node] :
    Array.from(node.text.matchAll(PARTS), ({index, 0: part}) => node.cut(index, index + part.length)));

/** What has been put in place of the words between `from` and `to`. */
function replacedIn(before, after) {
  const replaced = [];
  let [i, j] = [0, 0];
  for (let common = commonOf(before, after, (one, other) => one.eq(other)); common; common = common.next) {
    if (i < common.i || j < common.j) replaced.push({from: i, to: common.i, words: after.slice(j, common.j)});
    [i, j] = [common.i + 1, common.j + 1];
  }
  return replaced;
}

/** The words of a line with what both have changed of them; null where it is the same ones. */
function mergedWords(line, ours, theirs) {
  if (hasSameWords(theirs, line) || hasSameWords(theirs, ours)) return ours.content;
  if (hasSameWords(ours, line)) return theirs.content;
  if (!line.isTextblock) return mergedParts(line, ours, theirs);
  const before = partsOf(line);
  const changes = [ours, theirs]
      .flatMap(side => replacedIn(before, partsOf(side)).map(change => ({...change, side})))
      .sort((one, other) => one.from - other.from || one.to - other.to);
  const turns = changes.filter(({side}, i) => i > 0 && side !== changes[i - 1].side).length;
  // Who has changed it all around the others' words may have written another sentence.
  const separates = turns > 1 ? isLetter : part => !isWord(part);
  const words = [];
  let last = {to: 0};
  for (const change of changes) {
    const between = before.slice(last.to, change.from);
    const isApart = between.some(({text}) => !text || separates(text));
    if (last.side && last.side !== change.side && !isApart) return null;
    words.push(...between, ...change.words);
    last = change;
  }
  return Fragment.from([...words, ...before.slice(last.to)]);
}

/**
 * What a line is: a heading with the depth of an item would be neither. Its number belongs to it, but alone tells
 * nothing: the page gives none to an item that begins a list, and a reader may find "1" there.
 */
const KIND = ['tag', 'list', 'depth'];

/** Of one line; null when it has gone, undefined when both have changed the same words. */
function mergedLine(line, ours, theirs) {
  // Somebody has given it up, and somebody may have gone on with it.
  if (!ours || !theirs) return [ours, theirs].find(each => each && !hasSameWords(each, line)) || null;
  if (theirs.eq(line)) return ours;
  const words = mergedWords(line, ours, theirs);
  if (!words) return undefined;
  const isOurs = name => ours.attrs[name] !== line.attrs[name];
  const changed = Object.entries(ours.attrs).filter(([name]) => isOurs(name));
  const {tag, list, depth, number} = (KIND.some(isOurs) ? ours : theirs).attrs;
  return line.type.create({...theirs.attrs, ...Object.fromEntries(changed), tag, list, depth, number}, words);
}

/** Whether they begin with what was the end of the line, before somebody has broken that in two. */
const beginWithEndOf = (line, [first]) =>
    first?.textContent && line?.textContent.endsWith(first.textContent);

/** Takes a line out of those that have been added, where it has been moved to. */
function takeMoved(line, changes) {
  for (const {added} of changes) {
    const place = added.findIndex(each => hasSameWords(each, line));
    if (place >= 0) return added.splice(place, 1)[0];
  }
  return null;
}

/**
 * A line that one side has moved takes over there what the other side has made of it, even if that has moved it,
 * too. Returns these lines.
 */
function followMoves(known, moving, changing) {
  const places = moving.flatMap(({added}) => added.map((_, place) => ({added, place})));
  const moved = new Set();
  known.forEach((line, i) => {
    if (moving[i].line || !line.content.size) return;
    const found = places.findIndex(({added, place}) => hasSameWords(added[place], line));
    if (found < 0) return;
    const [{added, place}] = places.splice(found, 1);
    const changed = changing[i].line || takeMoved(line, changing);
    if (!changed) return;
    added[place] = mergedLine(line, added[place], changed);
    moved.add(added[place]);
    changing[i].line = line;
  });
  return moved;
}

/** The lines with the changes of both sides; null where both have changed the same words. */
function merged(known, ours, theirs) {
  const here = changesOf(known, ours);
  const there = changesOf(known, theirs);
  followMoves(known, here, there);
  const moved = followMoves(known, there, here);
  const lines = [];
  for (const [i, {added, line}] of there.entries()) {
    const own = here[i];
    const others = added.filter(each => moved.has(each) || !own.added.some(other => other.eq(each)));
    const isRest = beginWithEndOf(known[i - 1], others);
    lines.push(...isRest ? others : [], ...own.added, ...isRest ? [] : others);
    if (i === known.length) break;
    const both = mergedLine(known[i], own.line, line);
    if (both === undefined) return null;
    if (both) lines.push(both);
  }
  return lines.length ? lines : [LINE.create()];
}

module.exports = {merged};
