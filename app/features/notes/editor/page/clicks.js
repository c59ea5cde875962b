// What a tap does, and what two and three of them select.
'use strict';

const {schema, LINE, PICTURE} = require('note');
const {Selection, TextSelection} = require('prosemirror-state');
const pictures = require('pictures');
const {report} = require('reports');
const {
  act, changeByOthers, endSelection, focus, root, select, selectBetween, state, view,
} = require('text');

/** How far from a letter a click still means it. */
const NEAR = 8;
/** Beside the text, with a little of it. */
const MARGIN = 20;

/** The longest from one click to the next of those who tick several items. */
const BETWEEN_CLICKS_MS = 2500;
/** How long a hand is on its way to what one has seen. */
const REACH_MS = 400;

/**
 * The last press: when and where, and how far the word there has moved while the hand was on its way; `former`
 * is this for the press before.
 */
let pressed = {at: -Infinity, x: 0, y: 0, shift: null, former: null};
/** Where the words stood before others' text came in; `pos` is where they are in the text of that `size`. */
let seen = {until: 0, size: 0, places: []};

/** Where lines came in, the next click would meet another one, and the next letter replace what came. */
const isPointing = () => performance.now() - pressed.at < BETWEEN_CLICKS_MS ||
    (document.hasFocus() && !state().selection.empty);
function endPointing() {
  pressed.at = -Infinity;
  endSelection();
}

/** Of the words on the screen, and of the ends of lines. In its margins, the page leads to the end of the text. */
function placesShown({doc}) {
  const corners = [{left: MARGIN, top: 0}, {left: innerWidth - MARGIN, top: innerHeight - 1}];
  const [from, to] = corners.map(corner => view.posAtCoords(corner)?.pos ?? 0);
  const places = [];
  for (let pos = from; pos <= to; pos++) {
    const isInWord = /\w\w/.test(doc.textBetween(Math.max(pos - 1, 0), Math.min(pos + 1, doc.content.size)));
    if (isInWord || !doc.resolve(pos).parent.isTextblock) continue;
    const {left, top, bottom} = view.coordsAtPos(pos);  // for some a DOMRect, of which a spread takes nothing
    places.push({pos, left, top, bottom});
  }
  return places;
}
/** Of the nearest row, that of the word which is there, or else the first. */
function nearestOf(places, x, y) {
  const distance = ({left, top, bottom}) =>
      1e6 * Math.max(top - y, y - bottom, 0) + (left <= x ? x - left : 1e3 + left);
  return places.reduce((nearest, each) => distance(each) < distance(nearest) ? each : nearest, places[0]);
}
function shiftAt(x, y) {
  if (performance.now() > seen.until || state().doc.content.size !== seen.size) return null;
  const place = nearestOf(seen.places, x, y);
  if (!place) return null;
  const {left, top} = view.coordsAtPos(place.pos);  // pictures may have got their size only now
  const shift = {x: place.left <= x ? Math.round(left - place.left) : 0, y: Math.round(top - place.top)};
  return shift.x || shift.y ? shift : null;
}
/** Lets others' text come in. What was clicked last stays where it is, if the page can be scrolled. */
function moveLines(tr) {
  // What is gone would lead to the end of what is there instead.
  const isGone = ({pos}) => [-1, 1].every(side => tr.mapping.mapResult(pos, side).deleted);
  const places = placesShown(state()).filter(place => !isGone(place));
  const last = nearestOf(places, pressed.x, pressed.y);
  changeByOthers(tr);
  const posNow = ({pos}) => tr.mapping.map(pos);
  if (last?.top <= pressed.y + NEAR) scrollBy(0, view.coordsAtPos(posNow(last)).top - last.top);
  seen = {
    until: performance.now() + REACH_MS,
    size: tr.doc.content.size,
    places: places.map(place => ({...place, pos: posNow(place)})),
  };
}

addEventListener('pointerdown', ({clientX: x, clientY: y}) => {
  pressed = {at: performance.now(), x, y, shift: shiftAt(x, y), former: pressed.shift};
}, true);
addEventListener('pointermove', ({buttons}) => void (buttons && (pressed.at = performance.now())), true);
/** A click means what stood there when the hand set out, and the second of two what the first one does. */
addEventListener('click', event => {
  const {detail} = event;
  const shift = pressed.shift || (detail > 1 ? pressed.former : null);
  if (!shift) return;
  const clientX = Math.min(event.clientX + shift.x, innerWidth - MARGIN);
  const clientY = event.clientY + shift.y;
  pressed.shift = pressed.former = null;
  event.preventDefault();
  event.stopImmediatePropagation();
  const place = placeOf({clientX, clientY});
  if (place) selectBetween(place.pos);
  document.elementFromPoint(clientX, clientY)?.dispatchEvent(
      new MouseEvent('click', {bubbles: true, cancelable: true, clientX, clientY, detail}));
  pressed.shift = shift;
}, true);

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
  // Not so for the page's own click, which means a line that has moved.
  const isDrag = event.isTrusted &&
      Math.hypot(event.clientX - pressed.x, event.clientY - pressed.y) > NEAR;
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
  endPointing,
  isLineClicked,
  isPointing,
  moveLines,
  handleClickOn: leavePicture,
  handleDoubleClickOn: leavePicture,
  handleTripleClickOn: leavePicture,
  handleDOMEvents: {mousedown},
};
