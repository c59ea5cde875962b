// What a page from elsewhere holds for a note.
'use strict';

const {inert, parse, element} = require('inert');
const {addAwaited} = require('pictures');
const {linesOf} = require('reader');
const {report} = require('reports');

const SMILEYS = /^(?![\d#*])[\p{Emoji}\p{Emoji_Component}]+$/u;
/** Of a web page, and without use in a note. */
const PARTS_OF_PAGES = 'title,style,script,iframe,object,embed,select,textarea,meter,progress,meta,template,' +
    'input:not([type="checkbox"]),picture > source,[hidden],[style*="clip: rect("],' +
    '[style*="clip-path: inset(50%)"],[style*="left: -9999px"]';
/** At the end of what was copied, as the engine writes it. */
const LINE_END_MARK = '<br class="Apple-interchange-newline">';
const hasLineEnd = html => /<br class="Apple-interchange-newline">(<[^>]*>|\s)*$/.test(html);

// --- Colours ---

const channelsOf = color => color.match(/[\d.]+/g).map(Number);
const lightnessOf = ([red, green, blue]) => 0.3 * red + 0.6 * green + 0.1 * blue;
const isPale = ([red, green, blue, alpha = 1]) =>
    alpha < 0.5 || Math.min(red, green, blue) > 165 || lightnessOf([red, green, blue]) > 190;
const isColourful = channels => Math.max(...channels) - Math.min(...channels) >= 64;

/** To the parts of a line, browsers write the ground of the page. Marks have a colour. */
function dropGroundOfPage(page) {
  for (const {style} of page.querySelectorAll(':scope > :is(span,a,b,strong,i,em,u)')) {
    const ground = style.backgroundColor;
    if (ground.startsWith('rgb(') && !isColourful(channelsOf(ground))) style.backgroundColor = '';
  }
}
/** As the note is. */
function makeDarkOnLight(page) {
  const nodes = [...page.querySelectorAll('[style*="color"],[style*="background"],[color],[bgcolor]')];
  const pale = nodes.filter(node => isPale(channelsOf(getComputedStyle(node).color)));
  const dark = nodes.filter(
      node => lightnessOf(channelsOf(getComputedStyle(node).backgroundColor)) < 150);
  for (const node of pale) node.removeAttribute('color'), node.style.color = '';
  for (const node of dark) node.removeAttribute('bgcolor'), node.style.backgroundColor = '';
}

// --- Pictures ---

/** A drawing that has no size of its own had one by its class: an icon is as high as its line. */
function pictureOf(drawing) {
  const {width: natural} = drawing.viewBox.baseVal;
  const isIcon = natural > 48 && drawing.querySelectorAll('*').length < 5;
  const hasSize = drawing.matches('[width],[style*="width:"]');
  if (natural && !hasSize) drawing.setAttribute('width', isIcon ? '1.2em' : natural);
  const {width, height} = drawing.getBoundingClientRect();
  const src = `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(drawing))}`;
  return width ? element('img', {src, width, height}) : '';
}
function makePictures(page) {
  const drawings = new Map([...page.querySelectorAll('svg')].map(svg => [svg, pictureOf(svg)]));
  drawings.forEach((picture, svg) => svg.replaceWith(picture));
}
/** As data in the text, a photo would be read with it after each key: the app makes a file of it. */
function takeOutPicture(image) {
  const source = image.getAttribute('src') || '';
  const isData = /^data:(?!image\/svg).*;base64,/.test(source);
  if (!isData && !source.startsWith('file:')) return;
  try {
    const data = isData ? decodeURIComponent(source) : '';
    const key = addAwaited('', data);
    image.setAttribute('src', key);
    const origin = isData ? {data: data.replace(/^.*;base64,/, '')} : {address: source};
    setTimeout(() => report('image-pasted', {id: key, ...origin}));
  } catch {  // nobody can read it
    image.remove();
  }
}

// --- Pages ---

/** Office programs write what their paragraphs look like into a style sheet. */
function applyStyleSheets(page) {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync([...page.querySelectorAll('style')].map(style => style.textContent).join('\n'));
  for (const {selectorText, style} of [...sheet.cssRules].reverse()) {
    // ":is" forgives what no element can be, such as the ":first" of printed pages.
    for (const node of selectorText ? page.querySelectorAll(`:is(${selectorText})`) : []) {
      node.style.cssText = style.cssText + node.style.cssText;
    }
  }
}

function linesOfPage(html) {
  const page = document.adoptNode(parse(html));
  applyStyleSheets(page);
  page.querySelectorAll(PARTS_OF_PAGES).forEach(node => node.remove());
  if (hasLineEnd(html)) [...page.querySelectorAll('.Apple-interchange-newline')].at(-1).remove();
  dropGroundOfPage(page);
  // Some pages draw their smileys out of one big picture. What is wide is a photo.
  for (const image of page.querySelectorAll('img')) {
    if (SMILEYS.test(image.alt) && image.width < 100) image.replaceWith(image.alt);
  }
  document.body.append(page);  // for a moment: colours and sizes depend on it
  makePictures(page);
  makeDarkOnLight(page);
  page.remove();
  inert.adoptNode(page);  // where nothing loads
  page.querySelectorAll('img').forEach(takeOutPicture);
  return linesOf(page);
}

module.exports = {LINE_END_MARK, hasLineEnd, linesOfPage};
