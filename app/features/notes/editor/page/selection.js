// What is selected, or at the caret.
'use strict';

const {schema, LINE, PICTURE} = require('note');
const {sourceOf} = require('pictures');
const {encode} = require('reports');

const TOOLBAR = ['bold', 'italic', 'underline', 'strikeThrough'];

/** The lines with their places. That at whose beginning the selection ends is not in it. */
function linesIn({doc, selection: {from, to, empty}}) {
  const lines = [];
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.type === LINE && (empty || pos + 1 < to)) lines.push({node, pos});
  });
  return lines;
}
const everyLine = (state, test) => {
  const lines = linesIn(state);
  return lines.length > 0 && lines.every(({node}) => test(node.attrs));
};

/** Of all that is selected, or of what would be typed. */
function hasMark({doc, selection: {from, to, empty, $from}, storedMarks}, type) {
  if (empty) return !!type.isInSet(storedMarks || $from.marks());
  let [hasOne, hasAll] = [false, true];
  doc.nodesBetween(from, to, ({isText, marks}) => {
    if (!isText) return;
    hasOne = true;
    hasAll &&= !!type.isInSet(marks);
  });
  return hasOne && hasAll;
}

/** The link that is selected, or beside the caret, however its letters look: {from, to, href, text}. */
function linkAt({selection: {$from, empty}}) {
  const {parent, parentOffset} = $from;
  const linkOf = node => schema.marks.link.isInSet(node?.marks || []);
  const behind = parent.childAfter(parentOffset);
  const {node, index} = linkOf(behind.node) || !empty ? behind : parent.childBefore(parentOffset);
  const link = linkOf(node);
  if (!link) return null;
  const isPart = i => link.isInSet(parent.maybeChild(i)?.marks || []);
  let [first, end] = [index, index + 1];
  while (isPart(first - 1)) --first;
  while (isPart(end)) ++end;
  const [from, to] = [first, end].map(i => $from.posAtIndex(i));
  return {from, to, href: link.attrs.href, text: $from.doc.textBetween(from, to)};
}

const isPicture = node => node?.type === PICTURE;
const pictureAt = ({selection: {$from}}) => isPicture($from.nodeAfter) ? $from.nodeAfter : null;
/** What is written there begins a line of its own. */
const isBelowPicture = ({nodeBefore, nodeAfter}) => isPicture(nodeBefore) && !nodeAfter;

/** The items of a "callback-selection-style". */
function stylesOf(state) {
  const styles = TOOLBAR.filter(name => hasMark(state, schema.marks[name]));
  const {list} = state.selection.$from.parent.attrs;
  if (list) styles.push(list === 'ul' ? 'unorderedList' : 'orderedList');
  const link = linkAt(state);
  if (link) styles.push(`link:${encode(link.href)}`, `link-title:${encode(link.text)}`);
  const attrs = pictureAt(state)?.attrs;
  if (attrs) styles.push(`image:${encode(sourceOf(attrs.src))}`, `image-alt:${encode(attrs.alt)}`);
  return styles;
}

module.exports = {linesIn, everyLine, hasMark, linkAt, pictureAt, isBelowPicture, stylesOf};
