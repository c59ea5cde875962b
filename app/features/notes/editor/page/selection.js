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

/** Of what is selected, or would be typed. */
function hasMark({doc, selection: {from, to, empty, $from}, storedMarks}, type) {
  return empty ? !!type.isInSet(storedMarks || $from.marks()) : doc.rangeHasMark(from, to, type);
}

/** The link that is selected, or beside the caret: {from, to, href, text}. */
function linkAt({selection: {$from, empty}}) {
  const {parent} = $from;
  const isLink = node => node && schema.marks.link.isInSet(node.marks);
  const behind = parent.childAfter($from.parentOffset);
  const before = parent.childBefore($from.parentOffset);
  const {node, offset} = isLink(behind.node) || !empty ? behind : before;
  if (!isLink(node)) return null;
  const from = $from.start() + offset;
  return {from, to: from + node.nodeSize, href: isLink(node).attrs.href, text: node.text || ''};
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
