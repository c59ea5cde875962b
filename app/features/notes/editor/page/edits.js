// What a key, the clipboard or the toolbar makes of the text: each function changes a transaction, and gives
// it back.
'use strict';

const {Fragment, Slice} = require('prosemirror-model');
const {Selection, TextSelection} = require('prosemirror-state');
const {schema, LINE, CODE, isPlain} = require('note');

const sizeOf = nodes => nodes.reduce((sum, node) => sum + node.nodeSize, 0);
const nearest = (tr, pos, side) => tr.setSelection(Selection.near(tr.doc.resolve(pos), side));
const isEmpty = (doc, from, to) => !doc.textBetween(from, to, '', ' ');

// --- Taking out ---

/** All that the note has; one begins anew. */
function isWhole({doc, selection: {$from, $to}}) {
  const isAll = Selection.atStart(doc).from >= $from.pos && Selection.atEnd(doc).to <= $to.pos;
  return isAll && (doc.childCount > 1 || $from.parent.attrs.tag !== 'div');
}

/** The table or row whose words are all selected: {from, to}. */
function selectedTable({doc, selection: {$from, $to}}) {
  let depth = $from.sharedDepth($to.pos);
  if ($from.node(depth).type.name === 'row') --depth;
  if ($from.node(depth).type.name !== 'table') return null;
  const [from, to] = [$from.before(depth), $from.after(depth)];
  return isEmpty(doc, from, $from.pos) && isEmpty(doc, $to.pos, to) ? {from, to} : null;
}

/** Whether the selection goes from the beginning of a line to that of a later one. */
function areLines({selection: {$from, $to}}) {
  return $from.depth > 0 && $to.depth === $from.depth && !$from.parentOffset && !$to.parentOffset &&
      $from.before() < $to.before() && $from.sharedDepth($to.pos) === $from.depth - 1;
}

/** Where the cell around a place begins. */
function cellAround($pos) {
  for (let depth = $pos.depth; depth > 0; --depth) {
    if ($pos.node(depth).type.name === 'cell') return $pos.before(depth);
  }
  return null;
}
/** All else stays. */
function removeWords(tr) {
  const {from, to} = tr.selection;
  const parts = [];
  tr.doc.nodesBetween(from, to, (node, pos) => {
    if (node.isTextblock) parts.push([Math.max(from, pos + 1), Math.min(to, pos + node.nodeSize - 1)]);
  });
  for (const [start, end] of parts.reverse()) tr.delete(start, end);
}

/** Whole lines go with their ends, and what is below stays what it is. Leaves a caret. */
function removeSelected(tr) {
  const {$from, $to, from, empty} = tr.selection;
  if (empty) return tr;
  const count = tr.steps.length;
  const table = selectedTable(tr);
  if (isWhole(tr)) tr.replaceWith(0, tr.doc.content.size, LINE.create());
  else if (table) tr.replaceWith(table.from, table.to, LINE.create());
  else if (cellAround($from) !== cellAround($to)) removeWords(tr);
  else if (areLines(tr)) tr.delete($from.before(), $to.before());
  else tr.deleteSelection();
  return nearest(tr, tr.mapping.slice(count).map(from, -1), 1);
}

/** The line of the caret. Where one would then write into a table, its place stays. */
function removeLine(tr) {
  const {$from} = tr.selection;
  const [from, to] = [$from.before(), $from.after()];
  const neighbour = tr.doc.resolve(to).nodeAfter || tr.doc.resolve(from).nodeBefore;
  if (neighbour?.type === LINE) return tr.delete(from, to);
  return nearest(tr.replaceWith(from, to, LINE.create()), from, 1);
}

/** Draws the line at `pos` up to the one above; never into a table. */
function joinLines(tr, pos) {
  const {nodeBefore, nodeAfter} = tr.doc.resolve(pos);
  if (nodeBefore?.type.name === 'rule') return tr.delete(pos - 1, pos);
  if (!nodeBefore?.isTextblock || !nodeAfter?.isTextblock) return tr;
  return nodeBefore.content.size ? tr.join(pos) : tr.delete(pos - nodeBefore.nodeSize, pos);
}

/** The lines of selected code become lines of the note. */
function partCode(tr) {
  const {from, to} = tr.selection;
  const blocks = [];
  tr.doc.nodesBetween(from, to, (node, pos) => void (node.type === CODE && blocks.push({node, pos})));
  for (const {node, pos} of blocks.reverse()) {
    const text = node.textBetween(0, node.content.size, '', ' ');  // a picture takes a place, too
    const ends = [...text.matchAll(/\n/g)].map(({index}) => pos + 1 + index);
    for (const end of ends.reverse()) tr.delete(end, end + 1).split(end);
    tr.setBlockType(pos, pos + node.nodeSize + ends.length, LINE);
  }
  return tr;
}

/**
 * Only items hold several: elsewhere, each is a line of its own, as when the note is opened again. What was code
 * has line ends between them.
 */
function partLines(tr) {
  const ends = [];
  tr.doc.descendants((node, pos) => {
    if (node.type !== LINE) return !node.isTextblock;
    node.forEach(({type, text = ''}, offset) => {
      const start = pos + 1 + offset;
      if (type.name === 'break' && !node.attrs.list) ends.push([start, node.attrs]);
      for (const {index} of text.matchAll(/\n/g)) ends.push([start + index, node.attrs]);
    });
    return false;
  });
  for (const [end, attrs] of ends.reverse()) {
    if (attrs.list) tr.replaceWith(end, end + 1, schema.node('break'));
    else tr.split(end + 1, 1, [{type: LINE, attrs: {...attrs, box: null, number: null}}]).delete(end, end + 1);
  }
  return tr;
}

// --- Putting in ---

/** What Return makes of the line of the caret. */
function splitLine(tr, {storedMarks} = {}) {
  const {$from} = tr.selection;
  const {parent: {attrs, content}, parentOffset} = $from;
  const isAtEnd = parentOffset === content.size;
  const next = {...attrs, number: null, box: attrs.box === null ? null : false};
  // In front of an item, which may be done, it makes room for another one.
  if (!parentOffset && !isAtEnd) return tr.insert($from.before(), LINE.create(next));
  // Below a heading, and below what came with a look of its own, goes on the note's own text.
  if (isAtEnd && !attrs.list) Object.assign(next, {tag: attrs.tag === 'p' ? 'p' : 'div', style: ''});
  const marks = (storedMarks || $from.marks()).filter(({type}) => !['format', 'link'].includes(type.name));
  tr.split($from.pos, 1, [{type: LINE, attrs: next}]);
  return marks.length || !isAtEnd ? tr.setStoredMarks(marks) : tr;
}

/** In a list, lines become items, with a check box if it has them. */
function asItems(blocks, {attrs: {list, depth, box}, content}) {
  const boxOf = (own, i) => {
    if (own !== null || box === null) return own;
    return !content.size && i === 0 ? box : false;
  };
  return blocks.map((block, i) => block.type !== LINE ? block : LINE.create({
    ...block.attrs,
    tag: 'div',
    ...(box !== null || !block.attrs.list) && {list, depth},
    box: boxOf(block.attrs.box, i),
  }, block.content));
}

/** In place of the blank line of the caret. */
function fillLine(tr, blocks, hasEnd) {
  const {$from} = tr.selection;
  const start = $from.before();
  const last = blocks.at(-1);
  const isLast = $from.after() === tr.doc.content.size;
  tr.replaceWith(start, $from.after(), blocks);
  const end = start + sizeOf(blocks);
  // One writes on below a table or code, and below whole lines.
  const isBelow = last.type !== LINE ||
      (hasEnd && (blocks.length > 1 || (isPlain($from.parent) && isLast)));
  if (isBelow) tr.insert(end, LINE.create());
  return nearest(tr, end, isBelow ? 1 : -1);
}

/** In front of the line of the caret. */
function pushLineDown(tr, blocks) {
  const start = tr.selection.$from.before();
  return nearest(tr.insert(start, blocks), start + sizeOf(blocks), 1);
}

/** The first one joins the line of the caret, and what is behind the caret the last one. */
function insertIntoLine(tr, blocks, hasEnd) {
  const {$from} = tr.selection;
  const {parent, parentOffset} = $from;
  const last = blocks.at(-1);
  if (blocks.length > 1 && last.type === LINE && parentOffset < parent.content.size) {
    const attrs = {...parent.attrs, number: null, box: last.attrs.box};
    blocks = [...blocks.slice(0, -1), LINE.create(attrs, last.content)];
  }
  const isClosed = hasEnd && (blocks.length > 1 || !blocks[0].content.size);
  // One writes on below whole lines.
  if (isClosed && isPlain(parent) && parentOffset === parent.content.size) blocks = [...blocks, LINE.create()];
  const openStart = blocks[0].isTextblock ? 1 : 0;
  const openEnd = last.isTextblock && !isClosed ? 1 : 0;
  const behind = tr.doc.content.size - $from.pos;
  tr.replace($from.pos, $from.pos, new Slice(Fragment.from(blocks), openStart, openEnd));
  return nearest(tr, tr.doc.content.size - behind, -1);
}

/**
 * In place of what is selected. `hasEnd` when they were copied with the end of their last line, `isText`
 * when they were none but letters.
 */
function insertBlocks(tr, blocks, {hasEnd = false, isText = false} = {}) {
  removeSelected(tr);
  const {parent, parentOffset} = tr.selection.$from;
  if (parent.type === CODE) {
    return tr.insertText(blocks.map(block => block.textContent).join('\n') + (hasEnd ? '\n' : ''));
  }
  const isItem = !isPlain(parent);
  const isInFront = !parentOffset && parent.content.size > 0;
  // An item never joins several that are pasted in front of it.
  const isPushed = isInFront && (hasEnd || (isItem && blocks.length > 1));
  const staysAsItIs = !isItem || (isPushed && hasEnd && !isText);
  const fitted = staysAsItIs ? blocks : asItems(blocks, parent);
  if (isPushed) return pushLineDown(tr, fitted);
  return parent.content.size ? insertIntoLine(tr, fitted, hasEnd) : fillLine(tr, fitted, hasEnd);
}

/** Pictures and videos stand between the lines, and in an item below its words. */
function insertMedia(tr, nodes) {
  tr.setSelection(TextSelection.near(tr.selection.$to, -1));
  const {$from} = tr.selection;
  const {parent, parentOffset} = $from;
  if (parent.attrs.list) {
    const lineBreak = schema.node('break');
    return tr.insert($from.pos, nodes.flatMap((node, i) => i || parentOffset ? [lineBreak, node] : [node]));
  }
  const lines = nodes.map(node => LINE.create(null, node));
  const isBlank = !parent.content.size;
  const isAtEnd = parentOffset === parent.content.size;
  const isWithin = parent.type === LINE && parentOffset > 0 && !isAtEnd;
  if (isWithin) tr.split($from.pos);
  const start = isBlank || !parentOffset ? $from.before() : isAtEnd ? $from.after() : $from.pos + 1;
  tr.replaceWith(start, isBlank ? $from.after() : start, lines);
  const end = start + sizeOf(lines);
  const below = tr.doc.resolve(end).nodeAfter;
  const isFree = below?.type === LINE && !below.content.size;
  if (isAtEnd && !isFree) tr.insert(end, LINE.create());
  return nearest(tr, end, 1);
}

module.exports = {
  removeSelected, removeLine, splitLine, joinLines, partCode, partLines, insertBlocks, insertMedia,
};
