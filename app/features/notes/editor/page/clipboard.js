// Copying, cutting and pasting.
'use strict';

const {isLineClicked} = require('clicks');
const {insertBlocks, insertMedia, removeLine, removeSelected} = require('edits');
const {parse} = require('inert');
const {schema, LINE, picturesIn} = require('note');
const {LINE_END_MARK, hasLineEnd, linesOfPage} = require('pages');
const {addAwaited, portableSourceOf} = require('pictures');
const {report} = require('reports');
const {act, state} = require('text');
const {htmlOf, wordsOf} = require('writer');

/** Of a note, in bytes. */
let longest = Infinity;

// --- Copying ---

const textOf = line =>
    line.textBetween(0, line.content.size, '', leaf => leaf.type.name === 'break' ? '\n' : '');
const signOf = ({attrs: {box = null}}) => box === null ? '' : box ? '☑ ' : '☐ ';

function plainTextOf({content, isInLine, hasEnd}) {
  const lines = [];
  content.descendants(node => {
    if (!node.isTextblock) return true;
    lines.push((isInLine || !node.content.size ? '' : signOf(node)) + textOf(node));
    return false;
  });
  return lines.join('\n') + (hasEnd ? '\n' : '');
}

/** `isInLine` for letters alone, `hasEnd` when the last line comes with its end. */
function selectedPart({doc, selection}) {
  const {$from} = selection;
  if (isLineClicked(selection)) {
    const {content} = doc.slice($from.before(), $from.after());
    return {content, isInLine: false, hasEnd: true};
  }
  const {content} = selection.content();
  const last = content.lastChild;
  const isInLine = content.childCount === 1 && last.isTextblock && !last.textContent.includes('\n');
  // The line at whose beginning the selection ends is not in it.
  const hasEnd = content.childCount > 1 && last.type === LINE && !last.content.size &&
      !($from.parentOffset && last.attrs.box !== null);
  return {content: hasEnd ? content.cut(0, content.size - last.nodeSize) : content, isInLine, hasEnd};
}

function copy(event, isCut) {
  const now = state();
  if (now.selection.empty) return true;
  event.preventDefault();
  const part = selectedPart(now);
  // The clipboard cannot hold a picture that has no bytes yet.
  if (isCut && picturesIn(part.content).some(key => !portableSourceOf(key))) return true;
  const {content, isInLine, hasEnd} = part;
  const html = isInLine ? wordsOf(content.firstChild, portableSourceOf) : htmlOf(content, portableSourceOf);
  event.clipboardData.setData('text/html', html + (hasEnd ? LINE_END_MARK : ''));
  event.clipboardData.setData('text/plain', plainTextOf(part));
  if (isCut) act(isLineClicked(now.selection) ? removeLine : removeSelected);
  return true;
}

// --- Pasting ---

/** The app takes them from the clipboard, by their place among its files. */
function pastePictures(images, files) {
  const count = picturesIn(state().doc).length;
  const keys = images.map(() => addAwaited());
  act(tr => insertMedia(tr, keys.map(src => schema.node('picture', {src}))));
  keys.forEach((id, i) =>
      report('image-pasted', {id, file: files.indexOf(images[i]), count: count + i + 1}));
}

/** Letters look like those around them. */
function pasteText(text) {
  const lines = text.split('\n');
  const hasEnd = lines.length > 1 && !lines.at(-1);
  if (hasEnd) lines.pop();
  act((tr, {storedMarks, selection}) => {
    const marks = storedMarks || selection.$from.marks();
    const blocks = lines.map(line => LINE.create(null, line ? schema.text(line, marks) : null));
    return insertBlocks(tr, blocks, {hasEnd, isText: true});
  });
}

/** Some pages copy out of a part that they hide. Then there is only the text. */
function pastePage(html) {
  const blocks = linesOfPage(html);
  const hasEnd = hasLineEnd(html);
  const isSeen = ({content, type, attrs}) => content.size || type !== LINE || attrs.box !== null;
  return (hasEnd || blocks.some(isSeen)) && act(tr => insertBlocks(tr, blocks, {hasEnd}));
}

function isTooLong(text) {
  const {doc, selection} = state();
  return new Blob([selection.empty ? htmlOf(doc.content) : '', text]).size > longest;
}
const isOnePicture = page => !page.textContent.trim() && page.querySelectorAll('img').length === 1;

function paste(event) {
  event.preventDefault();
  const {clipboardData} = event;
  const text = clipboardData.getData('text/plain').replaceAll('\r\n', '\n');
  const html = clipboardData.getData('text/html');
  const files = [...clipboardData.items].filter(item => item.kind === 'file');
  const images = files.filter(file => file.type.startsWith('image/'));
  if (isTooLong(text)) report('paste-refused');
  else if (images.length && (!html || isOnePicture(parse(html)))) pastePictures(images, files);
  else if (!(html && pastePage(html)) && text) pasteText(text);
  return true;
}

module.exports = {
  setLongest(bytes) { longest = bytes; },
  handleDOMEvents: {
    copy: (_, event) => copy(event, false),
    cut: (_, event) => copy(event, true),
    paste: (_, event) => paste(event),
  },
};
