// The page of ZVEditorView: joins its parts, and has the functions that the app calls.
'use strict';

const clicks = require('clicks');
const clipboard = require('clipboard');
const composing = require('composing');
const {insertBlocks, insertMedia} = require('edits');
const {ContentField} = require('fields');
const formats = require('formats');
const {parse, styleOf} = require('inert');
const keys = require('keys');
const {schema} = require('note');
const pictures = require('pictures');
const {linesOf} = require('reader');
const {report} = require('reports');
const {pictureAt} = require('selection');
const {act, completeAct, endAct, focus, root, showCaret, state, turn, view} = require('text');

view.setProps({
  ...keys,
  ...clicks,
  ...composing,
  handleDOMEvents: {...keys.handleDOMEvents, ...clicks.handleDOMEvents, ...clipboard.handleDOMEvents},
});

const content = new ContentField(root);

const insert = (type, attrs) => act(tr => insertMedia(tr, [schema.node(type, attrs)]));

/** Pictures or videos, each with its line, where it has one for itself. */
function removeMedia(id, type, isMeant) {
  const {doc, tr} = state();
  doc.descendants((node, pos, parent) => {
    if (node.type.name !== type || !isMeant(node.attrs)) return;
    const around = parent.childCount === 1 && doc.childCount > 1 ? 1 : 0;
    tr.delete(tr.mapping.map(pos - around), tr.mapping.map(pos + node.nodeSize + around));
  });
  if (!tr.docChanged) return;
  completeAct(tr);
  report('media-removed', {id});
}
/** Where they are stored is a part of the body. */
const pictureHasChanged = () => report('input', {id: root.id});

window.ZVEditor = {
  getField: () => content,
  /** The app has a field of its own for it. */
  setTitleFieldHidden() {},
  /** The page is always as wide as the view, and at least as high. */
  refreshVisibleViewportSize() {},

  undo: () => turn('undo'),
  redo: () => turn('redo'),
  backupRange: () => void state(),
  restoreRange: focus,
  getSelectedText() {
    const {doc, selection: {from, to}} = state();
    return doc.textBetween(from, to, '\n');
  },

  // Formats
  setBold: () => formats.toggleMark('bold'),
  setItalic: () => formats.toggleMark('italic'),
  setUnderline: () => formats.toggleMark('underline'),
  setStrikeThrough: () => formats.toggleMark('strikeThrough'),
  setSubscript: () => formats.toggleMark('subscript'),
  setSuperscript: () => formats.toggleMark('superscript'),
  setTextColor: color => formats.setFormat({tag: 'font', color}),
  setBackgroundColor: color =>
      formats.setFormat({tag: 'span', style: styleOf(`background-color: ${color}`).cssText}),
  removeFormating: formats.removeFormats,
  setJustifyLeft: () => formats.align('left'),
  setJustifyCenter: () => formats.align('center'),
  setJustifyRight: () => formats.align('right'),
  setJustifyFull: () => formats.align('justify'),
  setBlockquote: () => formats.toggleTag('blockquote'),
  setHeading: formats.toggleTag,
  setUnorderedList: () => formats.toggleList('ul'),
  setOrderedList: () => formats.toggleList('ol'),
  setIndent: () => formats.moveItems(1),
  setOutdent: () => formats.moveItems(-1),
  setHorizontalRule: () => act(tr => insertBlocks(tr, [schema.node('rule')])),
  insertHTML: html => act(tr => insertBlocks(tr, linesOf(parse(html)))),
  insertLink: formats.insertLink,
  updateLink: formats.updateLink,
  unlink: formats.unlink,
  quickLink: formats.quickLink,

  // Check boxes
  replaceCheckBox(checked, unchecked) {
    for (const [name, html] of Object.entries({checked, unchecked})) {
      root.style.setProperty(`--${name}`, `url("${parse(html).firstChild.getAttribute('src')}")`);
    }
  },
  /** Every text that comes in has them drawn. */
  replaceInputElement() {},
  insertCheckbox: checked => formats.insertCheckbox(checked === 'true'),

  // Pictures
  addPictureFile: pictures.addFile,
  setStandIn: pictures.setStandIn,
  setLongest: clipboard.setLongest,
  insertLocalImage: (id, path, isPlaceholder) =>
      insert('picture', {src: isPlaceholder === 'true' ? pictures.addAwaited(id) : path}),
  insertImage: (src, alt) => insert('picture', {src, alt}),
  /** Also where an undo has taken it out of the text, so that a redo brings it back. */
  replaceLocalImage(id, newId, path) {
    if (!pictures.withId(id).length) return ZVEditor.insertLocalImage(newId, path);  // the page is a new one
    pictures.becomeFile(id, path);
    pictureHasChanged();
  },
  replaceLocalImageWithRemoteImage(id, source) {
    pictures.change(id, {source});
    report('image-replaced', {id});
  },
  updateImage: (src, alt) => act((tr, now) => {
    const picture = pictureAt(now);
    return picture && tr.setNodeMarkup(now.selection.from, null, {...picture.attrs, src, alt});
  }),
  markImageUploadFailed: (id, failure) => pictures.change(id, {failure}),
  unmarkImageUploadFailed: id => pictures.change(id, {failure: ''}),
  removeImage(id) {
    if (pictures.endWaiting(id)) return pictureHasChanged();
    removeMedia(id, 'picture', ({src}) => pictures.idOf(src) === id);
  },
  removeImageByID: id => ZVEditor.removeImage(id),
  /** Those that did not load get another try. */
  refreshImages() {
    for (const image of root.querySelectorAll('img[src]')) {
      if (image.complete && !image.naturalWidth) image.src = image.getAttribute('src');
    }
  },
  getImageSrcs: () => content.getImageSrcs(),
  isAddingPictures: () => content.isAddingPictures(),

  // Videos
  insertVideo: (src, poster, title) => insert('video', {src, poster, title}),
  removeVideo: id => removeMedia(id, 'video', ({src}) => src === id),
  pauseAllVideos: () => root.querySelectorAll('video').forEach(video => video.pause()),
};
window.$ = node => ({height: () => Math.ceil(node.getBoundingClientRect().height)});

root.addEventListener('blur', endAct);
for (const type of ['beforeinput', 'paste', 'pointerdown']) {
  root.addEventListener(type, () => report('text-used'));
}
// A picture pushes the caret down only once it has its size, of which the view around the page hears with
// the next frame.
root.addEventListener('load', () => requestAnimationFrame(() => requestAnimationFrame(() => {
  showCaret();
  report('input');
})), true);
document.addEventListener('fullscreenchange', () =>
    report(`video-fullscreen-${document.fullscreenElement ? 'started' : 'ended'}`));
addEventListener('error', ({message, lineno, filename}) =>
    report('log-error', {line: lineno, msg: message, url: filename}));

report('dom-loaded');
