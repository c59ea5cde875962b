// What a tap does, and what two and three of them select.
'use strict';

const {schema, LINE, PICTURE} = require('note');
const {Selection} = require('prosemirror-state');
const pictures = require('pictures');
const {report} = require('reports');
const {act, endSelection, focus, root, select, selectBetween, state, view} = require('text');

/** How far from a letter a click still means it. */
const NEAR = 8;

/** Where the last press was. */
let pressed = {x: 0, y: 0};
addEventListener('pointerdown', ({clientX: x, clientY: y}) => void (pressed = {x, y}), true);

const placeOf = ({clientX, clientY}) => view.posAtCoords({left: clientX, top: clientY});

// --- Check boxes ---

/** The line whose box, in its margin, is there. */
function lineOfBox({target, clientX}) {
  const line = target.closest?.('.task');
  if (!line) return null;
  const margin = parseFloat(getComputedStyle(line).paddingLeft);
  return clientX < line.getBoundingClientRect().left + margin ? line : null;
}
/** The second tap at a place has to meet the same item, so that nothing moves. */
function tick(line) {
  if (view.hasFocus()) endSelection();
  act(tr => {
    const pos = view.posAtDOM(line, 0) - 1;
    const {attrs} = tr.doc.nodeAt(pos);
    return tr.setNodeMarkup(pos, null, {...attrs, box: !attrs.box});
  }, {showsCaret: false});
}

/** Where editing will begin when the click has ended: the engine leaves the caret where it was. */
root.addEventListener('pointerdown', event => {
  if (view.hasFocus()) return;
  const line = lineOfBox(event);
  const place = !line && event.target.closest('a') && placeOf(event);
  if (line) selectBetween(view.posAtDOM(line, 0));
  else if (place) select(doc => Selection.near(doc.resolve(place.pos)));
});

// --- Words and lines ---

const words = new Intl.Segmenter('zh', {granularity: 'word'});

/** Below 0 for a click on what stands there. */
function distanceTo({clientX, clientY}, from, to) {
  const range = document.createRange();
  const [start, end] = [view.domAtPos(from, 1), view.domAtPos(to, -1)];
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  return Math.min(...Array.from(range.getClientRects(), ({left, right, top, bottom}) =>
      Math.max(left - clientX, clientX - right, top - clientY, clientY - bottom)));
}
/** For a click on the right half of a word's last letter, the engine selects what follows it. */
function selectWord(event) {
  const {doc} = state();
  const place = placeOf(event);
  const $pos = place && doc.resolve(place.pos);
  const isDrag = Math.hypot(event.clientX - pressed.x, event.clientY - pressed.y) > NEAR;
  if (isDrag || !$pos?.parent.isTextblock) return;
  const {parent, parentOffset} = $pos;
  const line = words.segment(parent.textBetween(0, parent.content.size, '', ' '));
  let nearest = {from: $pos.pos, to: $pos.pos, distance: NEAR};
  for (const offset of [parentOffset - 1, parentOffset]) {
    const word = line.containing(offset);
    if (!word?.segment.trim()) continue;
    const from = $pos.start() + word.index;
    const to = from + word.segment.length;
    const distance = distanceTo(event, from, to);
    if (distance < nearest.distance) nearest = {from, to, distance};
  }
  selectBetween(nearest.from, nearest.to);
}

/** The last line that three clicks have selected. */
let clickedLine = null;
/** Nobody means to replace the pictures beside it. */
function selectLine(event) {
  const {doc} = state();
  const {pos} = placeOf(event);
  const {$from} = Selection.near(doc.resolve(pos));
  let [from, to] = [$from.start(), $from.end()];
  $from.parent.forEach((node, offset) => {
    if (node.type !== PICTURE && node.type !== schema.nodes.break) return;
    const start = $from.start() + offset;
    if (start < pos) from = start + 1;
    else to = Math.min(to, start);
  });
  selectBetween(from, to);
  focus();  // where the engine has selected the line end, too
  clickedLine = state().selection;
}
/** Who copies a line that was clicked means it with its end. */
const isLineClicked = selection => !!clickedLine?.eq(selection) && selection.$from.parent.type === LINE;

/** A click on a picture puts the caret behind it. The menu of the right button is for what is selected. */
function leavePicture(_, pos, node, place, {button}) {
  if (node.type !== PICTURE) return false;
  const {from, to} = state().selection;
  const isSelected = from <= place && place < to;
  if (!button || !isSelected) selectBetween(place + 1);
  return true;
}

/** Below the text, the second click would select its last word, and the next letter replace it. */
const isBelow = ({detail, clientY}) =>
    detail > 1 && clientY > root.lastChild.getBoundingClientRect().bottom;
function mousedown(_, event) {
  const isTaken = isBelow(event) || !!lineOfBox(event);
  if (isTaken) event.preventDefault();
  return isTaken;
}

root.addEventListener('click', event => {
  const {target, detail} = event;
  const isPicture = target.matches('img');
  const line = lineOfBox(event);
  if (detail === 2 && !isPicture && !line && !isBelow(event)) selectWord(event);
  if (detail === 3 && !isPicture) selectLine(event);
  const link = target.closest('a');
  if (link) event.preventDefault();
  if (line) {
    tick(line);
  } else if (isPicture) {
    const {src, alt} = state().doc.nodeAt(view.posAtDOM(target, 0)).attrs;
    report('image-tap', {id: pictures.idOf(src), url: pictures.sourceOf(src), meta: alt});
  } else if (target.matches('video')) {
    report('video-tap', {id: target.src, url: target.src});
  } else if (link) {
    report('link-tap', {url: link.href, title: link.text});
  }
});

module.exports = {
  isLineClicked,
  handleClickOn: leavePicture,
  handleDoubleClickOn: leavePicture,
  handleTripleClickOn: leavePicture,
  handleDOMEvents: {mousedown},
};
