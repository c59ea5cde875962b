// The page of ZVEditorView. The app calls the functions of `ZVEditor`; the page reports with
// "callback-" URLs over the message channel.
'use strict';

window.ZVEditor = (() => {
  const CHECKBOX = 'img.zv_checkbox';
  /** Drawings stay in the text. */
  const PHOTO = 'img:not(.zv_checkbox,[src^="data:image/svg"])';
  /** Of a web page, and without use in a note. Behind what is hidden, the engine loses the caret. */
  const PARTS_OF_PAGES = 'title,style,script,iframe,object,embed,select,textarea,meter,progress,' +
      'input:not([type="checkbox"]),picture > source,' +
      '[hidden],[style*="display:none"],[style*="display: none"],[style*="clip: rect("],' +
      '[style*="left: -9999px"]';
  /** A note has only their lines. */
  const BOXES_OF_PAGES = 'address,article,aside,details,fieldset,figcaption,figure,footer,form,' +
      'header,legend,main,nav,section,summary,dl,dt,dd';
  const LAID_OUT = '[style*="display:"]:not(br,hr,rt,img,video,svg,svg *,pre,pre *,ul,ol,table,' +
      'caption,colgroup,col,thead,tbody,tfoot,tr)';
  /** Of letters. */
  const LOOK = 'color|background-color|font|text-(align|decoration|transform)|vertical-align|' +
      'white-space|direction|list-style';
  /** Pasted side by side, or with a new check box each, more would hold the page up for seconds. */
  const MANY_LINES = 300;
  /** How far a line may have moved to be found again. */
  const FAR_LINES = 100;
  const SMILEYS = /^(?![\d#*])[\p{Emoji}\p{Emoji_Component}]+$/u;
  const BLOCK = 'div,p,li,ul,ol,blockquote,h1,h2,h3,h4,h5,h6,hr,table';
  const LINE_END = `br,${BLOCK}`;
  const FORMATS = 'a,abbr,acronym,b,bdi,bdo,big,cite,code,data,del,dfn,em,font,i,ins,kbd,label,' +
      'mark,nobr,output,picture,q,rt,ruby,s,samp,small,span,strike,strong,sub,sup,time,tt,u,var,wbr,' +
      ':not(:defined)';
  /** Of the menus that the formatting bar opens over the page. */
  const MENU_HEIGHT = 44;
  const NEW_LINE = '<div><br></div>';
  /** At an end of what was copied, as the engine writes it. */
  const LINE_END_MARK = '<br class="Apple-interchange-newline">';
  /** What the toolbar cannot make. */
  const PASTED_LOOK = '#zvrichTextField :is([style],:not(div,p,ul,ol,li,b,i,u))';
  const STYLES = {
    bold: 'bold',
    italic: 'italic',
    underline: 'underline',
    strikeThrough: 'strikeThrough',
    unorderedList: 'insertUnorderedList',
    orderedList: 'insertOrderedList',
  };
  /** Elements of this document load nothing. */
  const inert = document.implementation.createHTMLDocument('');
  /** The page reads no files: the app hands it each local picture. Blob URLs by path. */
  const pictureFiles = new Map();
  /**
   * By blob URL: {id, source, data}. The source is what the note's HTML names; a picture that the
   * app has yet to make a file of has none. The data is a URL, empty while there are no bytes.
   */
  const localPictures = new Map();
  /** The most bytes that a note can have. */
  let longest = Infinity;
  const checkBoxes = {checked: null, unchecked: null};
  /** The picture that stands for one whose bytes the page has not. */
  let standIn = '';
  let savedRange = null;
  /** The text that three clicks have selected: who cuts or copies it means the line, with its end. */
  let clickedLine = '';
  /** All text has been deleted, and nothing done since. */
  let isEmptied = false;

  // --- Reports ---

  /** The app splits at "~" and "=" before it decodes. */
  const encode = value => new URLSearchParams({v: value}).toString().slice(2);
  const post = (name, items) =>
      zelvarHandlers.editor.postMessage(`callback-${name}:${items.join('~')}`);
  const report = (name, values = {}) =>
      post(name, Object.entries(values).map(([key, value]) => `${key}=${encode(value)}`));

  function reportStyles() {
    const styles = Object.keys(STYLES).filter(name => document.queryCommandState(STYLES[name]));
    const link = selected('a');
    const image = selected('img');
    if (link) styles.push(`link:${encode(link.href)}`, `link-title:${encode(link.text)}`);
    if (image) styles.push(`image:${encode(sourceOf(image))}`, `image-alt:${encode(image.alt)}`);
    post('selection-style', styles);
  }

  // --- The selection ---

  function currentRange() {
    const selection = getSelection();
    const range = selection.rangeCount ? selection.getRangeAt(0) : null;
    return range && content.node.contains(range.commonAncestorContainer) ? range : null;
  }

  function select(range) {
    getSelection().removeAllRanges();
    getSelection().addRange(range);
  }

  /** Where the user is or last was; at first, the end of the text. */
  function ensureSelection() {
    if (currentRange()) return;
    if (savedRange) return select(savedRange);
    let last = content.node;
    while (last.lastChild?.hasChildNodes()) last = last.lastChild;
    getSelection().selectAllChildren(last);
    getSelection().collapseToEnd();
    // Behind a break or a format, it would look the same, but Return would not see the line's words.
    getSelection().modify('move', 'forward', 'lineboundary');
  }

  /** For who turns to something else: what is typed after it would replace what was selected. */
  function endSelection() {
    if (currentRange()) getSelection().collapseToEnd();
    savedRange?.collapse();
  }

  const isLineClicked = () => clickedLine && getSelection().toString() === clickedLine;

  /** The engine selects it, too. What is written instead would draw the next line up. */
  function leaveOutLineEnd() {
    const selection = getSelection();
    const text = selection.toString();
    if (!text.trim()) return selection.collapseToStart();
    if (!/[\n\t]$/.test(text)) return;
    select(currentRange().cloneRange());  // however it was drawn
    do selection.modify('extend', 'backward', 'character');
    while (isBehindTable(selection.focusNode, selection.focusOffset));
  }

  /** The engine scrolls there only for what is typed. */
  function showCaret() {
    const range = currentRange();
    if (!range?.collapsed || !content.node.isContentEditable) return;
    const {startContainer, startOffset} = range;
    const {childNodes} = startContainer;
    const beside = childNodes[startOffset - 1] || childNodes[0] || startContainer;
    const box = range.getClientRects()[0] || beside.getBoundingClientRect?.();
    if (!box) return;
    // Beside a picture, the caret stands at its lower end.
    const above = Math.max(box.top, box.bottom - MENU_HEIGHT);
    const below = box.bottom + MENU_HEIGHT - innerHeight;
    if (above < 0 || below > 0) scrollBy(0, above < 0 ? above : below);
  }

  /** On the right half of its last letter, the engine selects what follows the word. */
  function selectClickedWord({clientX, clientY}) {
    const selection = getSelection();
    const range = currentRange().cloneRange();
    const isOver = place => {
      const {left, right, top, bottom} = place.getBoundingClientRect();
      return left <= clientX && clientX < right && top <= clientY && clientY < bottom;
    };
    if (isOver(range)) return;  // with its words, to which Shift and a click add whole ones
    selection.collapseToStart();
    selection.modify('extend', 'backward', 'character');
    if (!isOver(currentRange()) || !selection.toString().trim()) return select(range);
    selection.collapseToEnd();
    selection.modify('extend', 'backward', 'word');
    select(currentRange().cloneRange());
  }

  /** In the same line, or what ends the one above. */
  function nodeBefore(node, offset) {
    if (!offset && (node === content.node || node.matches?.(`${BLOCK},td,th`))) return null;
    let before = offset ? node.childNodes[offset - 1] : node.previousSibling;
    if (!offset && !before) return nodeBefore(node.parentNode, 0);
    while (before?.lastChild && !before.matches(BLOCK)) before = before.lastChild;
    return before;
  }
  const endsOf = range =>
      [[range.startContainer, range.startOffset], [range.endContainer, range.endOffset]];
  const nodeBeforeRange = range => nodeBefore(...endsOf(range)[0]);
  const isBehindTable = (...place) => nodeBefore(...place)?.matches?.('table');

  /** A line for the eye, though it may be one paragraph with text; others are signs in a text. */
  const isLine = node => node?.matches?.(PHOTO) &&
      (node.matches('.placeholder') || node.offsetHeight >= 2 * MENU_HEIGHT);

  /** Nobody means to replace them with the line above or below that was clicked. */
  function leaveOutPictures({clientX, clientY}) {
    const range = currentRange().cloneRange();
    const clicked = document.caretRangeFromPoint(clientX, clientY);
    for (const picture of all(PHOTO)) {
      if (!isLine(picture) || !range.intersectsNode(picture)) continue;
      const isAbove = clicked.comparePoint(picture, 0) < 0;
      isAbove ? range.setStartAfter(picture) : range.setEndBefore(picture);
    }
    select(range);
  }

  /** The element of this kind that holds the selection, or that it begins with. */
  function selected(selector) {
    const range = currentRange();
    if (!range) return null;
    const container = range.startContainer;
    const node = (!range.collapsed && container.childNodes[range.startOffset]) || container;
    return (node instanceof Element ? node : node.parentElement).closest(selector);
  }

  function nodesOf(node, kind) {
    const walker = document.createTreeWalker(node, kind);
    const nodes = [];
    while (walker.nextNode()) nodes.push(walker.currentNode);
    return nodes;
  }

  function textBehindCaret() {
    const range = currentRange().cloneRange();
    range.collapse();
    range.setEnd(content.node, content.node.childNodes.length);
    return range.toString();
  }

  /**
   * The engine moves the caret to the start of a line that it turns into a list item. In a table's
   * cell, it selects what follows a pasted text.
   */
  function keepingCaret(change) {
    let letters = textBehindCaret().length;
    change();
    if (getSelection().isCollapsed && textBehindCaret().length === letters) return;
    for (const text of nodesOf(content.node, NodeFilter.SHOW_TEXT).reverse()) {
      if (letters < text.length) return getSelection().collapse(text, text.length - letters);
      letters -= text.length;
    }
  }

  // --- What others write ---

  /** The caret, and each end of a selection, stays with its letters. */
  function exchangeText(text, wanted) {
    // While nothing is selected, the engine lays the page out to say so.
    const isSelected = [savedRange?.startContainer, savedRange?.endContainer].includes(text);
    if (!isSelected) return text.replaceWith(wanted);
    const {anchorNode, anchorOffset, focusNode, focusOffset} = getSelection();
    text.replaceWith(wanted);
    if (anchorNode !== text && focusNode !== text) return;
    const placeOf = (node, offset) => {
      if (node !== text) return [node, offset];
      const isSameBefore = wanted.data.startsWith(text.data.slice(0, offset));
      return [wanted, isSameBefore ? offset : Math.max(0, offset + wanted.length - text.length)];
    };
    getSelection().setBaseAndExtent(
        ...placeOf(anchorNode, anchorOffset), ...placeOf(focusNode, focusOffset));
  }

  /**
   * Makes the content that of `wanted`. What is the same stays, with the caret, the selection and the
   * pictures that have loaded. What differs gets new nodes: an undo takes letters out of its old ones
   * by their places, where others may stand now.
   */
  function follow(node, wanted) {
    const before = [...node.childNodes];
    const after = [...wanted.childNodes];
    const placeOf = (each, lines) => {
      const place = lines.slice(0, FAR_LINES).findIndex(other => other.isEqualNode(each));
      return place < 0 ? Infinity : place;
    };
    while (before.length && after.length) {
      const added = placeOf(before[0], after);
      const removed = placeOf(after[0], before);
      if (added < Infinity && added <= removed) {
        before.shift().before(...after.splice(0, added));
        after.shift();
      } else if (removed < Infinity) {
        before.splice(0, removed).forEach(each => each.remove());
      } else {
        change(before.shift(), after.shift());
      }
    }
    before.forEach(each => each.remove());
    node.append(...after);
  }

  function change(node, wanted) {
    if (node instanceof Text && wanted instanceof Text) return exchangeText(node, wanted);
    const isAlike = node.cloneNode().isEqualNode(wanted.cloneNode());
    isAlike && node instanceof Element ? follow(node, wanted) : node.replaceWith(wanted);
  }

  // --- Steps ---

  /**
   * The engine takes several steps for some acts of the user, and would stop between them when it takes
   * them back. By the command and the text that it begins with: the texts to go past.
   */
  const between = new Map();
  /** What the text has been in this act; null between the acts. */
  let texts = null;

  /** Of a long text, which has many of them. */
  function digestOf(html) {
    let digest = 0;
    for (let i = 0; i < html.length; ++i) digest = (31 * digest + html.charCodeAt(i)) | 0;
    return digest;
  }
  /**
   * Without the marks of a moment, the user's ticks, which are no steps, and what a picture becomes once
   * the app has its file.
   */
  const digest = () => digestOf(content.node.innerHTML
      .replace(/ data-(first|holder)=""/g, '')
      .replace(/(?<=<img )[^>]*/g, image => / checked/.test(image) !== / data-turned/.test(image)));

  function beginAct() {
    if (!texts) setTimeout(endAct);
    (texts ||= []).push(digest());
  }
  function endAct() {
    if (!texts) return;
    const [first, ...later] = [...texts, digest()];
    const last = later.at(-1);
    const passed = new Set(later.filter(text => text !== first && text !== last));
    if (passed.size || last !== first) {
      later.forEach(text => between.set(`undo ${text}`, passed));
      texts.forEach(text => between.set(`redo ${text}`, passed));
    }
    texts = null;
  }

  function run(command, value) {
    beginAct();
    return document.execCommand(command, false, value);
  }

  /** The boxes ticked or unticked since something was written, by the command that turns them back. */
  let ticks = {undo: [], redo: []};

  function tick(box, command) {
    ticks[command].push(box);
    box.toggleAttribute('data-turned');
    const isChecked = box.toggleAttribute('checked');
    box.src = checkBox(isChecked).getAttribute('src');
    content.changed();
  }

  /** Undoes or redoes a whole act, and what shows nothing with it. */
  function turn(command) {
    endAct();
    // They are later than the engine's steps, which it would take back before them.
    const isNext = command === 'undo' || !document.queryCommandEnabled('redo');
    const box = isNext && ticks[command].pop();
    if (box?.isConnected) {
      tick(box, command === 'undo' ? 'redo' : 'undo');
      return box.scrollIntoView({block: 'nearest'});
    }
    const first = digest();
    const passed = between.get(`${command} ${first}`);
    const isWithin = text => text === first || passed?.has(text);
    texts = [];
    while (document.execCommand(command) && isWithin(digest()));
    texts = null;
  }

  // --- Editing ---

  /** The engine would go on with the heading that stood there, or with the size of its letters. */
  function beginAnew() {
    if (!isEmptied || !isBlank(content.node)) return;  // another text may have been loaded
    select(currentRange().cloneRange());
    run('delete');
    run('formatBlock', 'div');
    select(currentRange().cloneRange());
    isEmptied = false;
  }

  /** The engine would put lines into the one that an empty text has. */
  function insertHTML(html) {
    if (!getSelection().isCollapsed) deleteSelected();
    const page = parse(html);
    if (content.node.matches('.blank')) {
      run('delete');
      makeLines(page);
    }
    run('insertHTML', page.innerHTML);
  }

  /** An undo would leave the first letter of a new line: it belongs to the step before. */
  function beginStep() {
    const styles = ['bold', 'italic', 'underline'].map(
        style => [style, document.queryCommandState(style)]);
    select(currentRange().cloneRange());
    for (const [style, isOn] of styles) {
      if (document.queryCommandState(style) !== isOn) document.execCommand(style);
    }
  }

  /** What is written below a picture would be one line with it, and be selected and replaced so. */
  function leavePicture() {
    const range = currentRange();
    const isBelow = range?.collapsed && isLine(nodeBeforeRange(range));
    if (!isBelow || !run('insertParagraph')) return false;
    beginStep();
    return true;
  }

  /**
   * The engine takes back a composed word and selects as many letters behind it, which the next one
   * would replace. Of a typed word, it rightly selects what that had replaced.
   */
  function selectNothingAfterUndo({inputType}) {
    if (inputType !== 'historyUndo') return;
    const before = content.node.textContent;
    content.node.addEventListener('input', () => {
      const now = content.node.textContent;
      if (now !== before && now.length <= before.length) getSelection().collapseToStart();
    }, {once: true});
  }

  /** Else the change is taken back: the engine loses or moves some of the text with it. */
  function isKept(measure, change) {
    const before = measure();
    change();
    if (measure() === before) return true;
    document.execCommand('undo');
    return false;
  }

  /** Where an item has several paragraphs, the engine would tear words apart. */
  const keepsOrder = change => isKept(() => textBehindCaret().replace(/\s/g, ''), change);

  const lettersAndPictures = () =>
      content.node.textContent.replace(/\s/g, '') + all('img,video').length;

  /** From a later line of an item, the engine would drop the lines above. */
  function indent() {
    const range = currentRange().cloneRange();
    const isCaret = range.collapsed;
    const item = selected('li');
    if (item) range.setStart(item, 0);
    select(range);
    // It still does where the item begins with a pasted paragraph.
    isKept(lettersAndPictures, () => run('indent'));
    if (isCaret) getSelection().collapseToEnd();
  }

  /**
   * The engine draws the rest of the last line into the heading or item that the first one was, unless
   * it stands further right.
   */
  function deleteSelected() {
    select(currentRange().cloneRange());  // of a word that was clicked twice, it would take a space along
    const isPlain = !isBehindTable(...endsOf(currentRange())[1]);
    const before = nodeBeforeRange(currentRange());
    const first = selected(BLOCK);
    const hasCells = getSelection().toString().includes('\t');
    first.toggleAttribute('data-first', isPlain);
    run('delete');
    first.removeAttribute('data-first');
    // It would leave the first row of a table, without a word.
    const table = hasCells && selected('table');
    if (table && isBlank(table)) {
      getSelection().setBaseAndExtent(table, 0, table, table.childNodes.length);
      run('delete');
      run('formatBlock', 'div');
    }
    const isBehindBreak = nodeBeforeRange(currentRange())?.matches?.('br');
    // Below a text in no element of its own, such as a table's cell has, it leaves a break.
    if (!before && isBehindBreak) run('delete');
    // With a line below a break, it takes that, too: the next one would join the line above.
    if (before?.matches?.('br') && !isBehindBreak) run('insertLineBreak');
    // It would go on there with the letters of the first one.
    if (!first.isConnected) select(currentRange().cloneRange());
  }

  function changeList(command) {
    leavePicture();  // the list would begin in front of it
    // It would double words where a format goes on behind a break.
    isKept(lettersAndPictures, () => run(command));
  }

  function exec(command, value) {
    ensureSelection();
    if (command !== 'undo') beginAnew();
    const own = {
      indent,
      insertHTML,
      insertOrderedList: changeList,
      insertUnorderedList: changeList,
      delete: deleteSelected,
      undo: turn,
      redo: turn,
    }[command];
    const change = () => own ? own(value ?? command) : run(command, value);
    const isMoved = command === 'insertHTML' ||
        (command.endsWith('List') && getSelection().isCollapsed);
    isMoved ? keepingCaret(change) : change();
    // The engine leaves a line that was an item in no element of its own.
    const isBare = /List$|^outdent$/.test(command) && selected(`${BLOCK},td,th`) === content.node;
    if (isBare && !getSelection().toString().includes('\n')) {
      isKept(lettersAndPictures, () => run('formatBlock', 'div'));
    }
    content.changed();
    reportStyles();
  }

  function insertLine() {
    beginStep();  // else what was typed before it would be taken back, too
    if (!keepsOrder(() => exec('insertParagraph'))) exec('insertLineBreak');
    beginStep();
    return true;
  }

  function element(tag, attributes) {
    const made = inert.createElement(tag);
    for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, value);
    return made;
  }

  /** Behind the selection, between the lines: the caret cannot stand beside a picture and in a text. */
  function insert(...pictures) {
    ensureSelection();
    getSelection().collapseToEnd();
    const leaveText = direction => textBeside(direction) &&
        exec(selected('li,pre') ? 'insertLineBreak' : 'insertParagraph');
    leaveText('backward');
    exec('insertHTML', pictures.map(picture => picture.outerHTML).join(''));
    leaveText('forward');
    beginStep();
  }

  function toggleBlock(tag) {
    exec('formatBlock', document.queryCommandValue('formatBlock') === tag ? 'div' : tag);
  }

  // --- Pictures and check boxes ---

  const all = selector => [...content.node.querySelectorAll(selector)];
  const recordOf = image => localPictures.get(image.getAttribute('src'));
  const imagesWithId = id => all('img').filter(image => recordOf(image)?.id === id);
  const checkBox = isChecked => checkBoxes[isChecked ? 'checked' : 'unchecked'].cloneNode();

  function drawCheckBoxes(node) {
    if (!checkBoxes.checked) return;
    for (const input of node.querySelectorAll('input[type="checkbox"]')) {
      const box = checkBox(input.hasAttribute('checked'));
      input.replaceWith(box);
      box.classList.toggle('between', !isOfLine(box));  // words
    }
  }

  function blobUrl(base64) {
    const bytes = Uint8Array.from(atob(base64), letter => letter.charCodeAt(0));
    return URL.createObjectURL(new Blob([bytes]));
  }

  /** Until replaceLocalImage() gives it a file. */
  function placeholder(id) {
    const src = blobUrl(standIn);
    localPictures.set(src, {id: id || src, source: '', data: ''});
    return element('img', {src, class: 'placeholder'});
  }

  /** Empty for the placeholder, and for what was pasted from somewhere that a note cannot name. */
  function sourceOf(image) {
    const record = recordOf(image);
    if (record) return record.source || record.data;
    const source = image.getAttribute('src') || '';
    return /^(https?:|data:image\/)/i.test(source) ? source : '';
  }

  /** For other pages and programs, which know neither a blob nor a file of this phone. */
  const portableSourceOf = image => recordOf(image)?.data || sourceOf(image);

  function removeMedia(id, nodes) {
    nodes.forEach(node => node.remove());
    content.changed();
    if (nodes.length) report('media-removed', {id});
  }

  function parse(html) {
    const holder = inert.createElement('div');
    holder.innerHTML = html;
    // A refresh to about:blank is the one navigation that the app is not asked about.
    holder.querySelectorAll('meta').forEach(meta => meta.remove());
    return holder;
  }

  function makeLinesOf(text) {
    const blocks = `${BLOCK},${BOXES_OF_PAGES},pre,dl,center,.Apple-interchange-newline`;
    let line = null;
    for (const node of [...text.childNodes]) {
      const isBlock = node.matches?.(blocks);
      const isBreak = !isBlock && node.matches?.('br');
      if (isBreak && line && !isBlank(line) && !line.querySelector(`br,${blocks}`)) {
        node.remove();
      } else if (!isBlock && (line || !(node instanceof Text) || /[^ \t\r\n]/.test(node.data))) {
        line ||= text.insertBefore(element('div', {}), node);
        line.append(node);
      }
      if (isBlock || isBreak) line = null;
    }
  }

  /** Of a text in no element of its own, the engine loses the next line when it changes the look. */
  function makeLines(page) {
    const boxes = [...page.querySelectorAll('div,blockquote,td,th')];
    boxes.filter(box => box.querySelector(`:scope > :is(${BLOCK})`)).forEach(makeLinesOf);
    makeLinesOf(page);
    if (!page.firstChild) page.innerHTML = NEW_LINE;
  }

  function putIntoLine(node) {
    const line = element('div', {});
    node.replaceWith(line);
    line.append(node);
  }

  function setApart(node) {
    if (/^\S/.test(node.nextSibling?.textContent || '')) node.after(' ');
  }

  /**
   * A note has lines, and no boxes beside each other: there, nobody could write below the last one. What
   * stood in a row becomes a line, unless it had lines of its own.
   */
  function layIntoLines(page) {
    const isLine = part => part.matches?.(`${BLOCK},td,th`);
    for (const node of [...page.querySelectorAll(LAID_OUT)].reverse()) {
      const {display, flexDirection, width} = node.style;
      if (/none|contents/.test(display)) continue;
      const hasParts = /flex|grid/.test(display);
      const isRow = display.includes('flex') && !flexDirection.startsWith('column');
      const isPart = part => part.textContent.trim() || part.querySelector?.(CHECKBOX);
      const parts = hasParts ? [...node.childNodes].filter(isPart) : [];
      for (const part of parts) {
        part.style?.removeProperty('text-align');  // of a narrow box
        if (isLine(part) && (!isRow || part.querySelector(LINE_END))) continue;
        if (!isRow) {
          putIntoLine(part);
          continue;
        }
        setApart(part);
        if (part.matches?.('div,p')) makeLine(part, 'span');
      }
      node.style.display = '';
      const isCell = display === 'table-cell';
      if ((isCell || display.startsWith('inline')) && !node.querySelector(`${BLOCK},pre`)) {
        if (isCell || parseFloat(width) > 0) setApart(node);
        if (node.matches('div,p')) makeLine(node, 'span');
        if (/^H\d$/.test(node.tagName)) makeLine(node, 'b');
      } else if (!isLine(node)) {
        putIntoLine(node);
      }
    }
    // It ends where a line begins in it.
    page.querySelectorAll('p').forEach(text => text.querySelector(BLOCK) && makeLine(text, 'div'));
  }

  /** Though it is empty. */
  function partsWords({style}) {
    const {width, marginLeft, marginRight, paddingLeft, paddingRight} = style;
    const lengths = [width, marginLeft, marginRight, paddingLeft, paddingRight];
    return lengths.some(length => parseFloat(length) > 0);
  }

  /**
   * Icons and marks of a place. Taking a line with one out of a list, the engine would never end. Once
   * it has the text, it must take each change back itself.
   */
  function removeEmpty(page) {
    for (const node of [...page.querySelectorAll(FORMATS)].reverse()) {
      const text = node.textContent;
      const hasSpaces = text && node.matches('[style*="white-space:pre"],[style*="white-space: pre"]');
      if (node.firstElementChild || hasSpaces || /[^ \t\r\n]/.test(text)) continue;
      if (!text && partsWords(node)) node.append(' ');
      unwrap(node);
    }
  }

  /** As it stands in the page. */
  function shown(html) {
    const holder = parse(html);
    const urls = new Map([...localPictures].map(([url, {source}]) => [source, url]));
    for (const image of holder.querySelectorAll('img[src]:not([src=""])')) {
      const url = urls.get(image.getAttribute('src'));
      if (url) image.setAttribute('src', url);
    }
    drawCheckBoxes(holder);
    layIntoLines(holder);
    removeEmpty(holder);
    makeLines(holder);
    return holder;
  }

  /** A copy as it is stored: check boxes are inputs, and pictures have their real sources. */
  function stored(node, nameSource = sourceOf) {
    const copy = inert.importNode(node, true);
    for (const image of copy.querySelectorAll('img')) {
      if (image.matches(CHECKBOX)) {
        const checked = image.hasAttribute('checked') ? {checked: 'checked'} : {};
        image.replaceWith(element('input', {type: 'checkbox', ...checked}));
      } else if (nameSource(image)) {
        image.setAttribute('src', nameSource(image));
        if (image.matches('.placeholder')) image.removeAttribute('class');
      } else {
        image.remove();
      }
    }
    return copy;
  }

  /**
   * Of the first line or the last, perhaps an item or a heading, only the end may be selected that
   * parts it from the others. The engine would paste nothing for it, or an empty item.
   */
  function markLineEnds(holder, isInLine) {
    const lineEnd = () => parse(LINE_END_MARK).firstChild;
    const blankAt = side => {
      let line = holder[side];
      while (line?.[side]?.matches?.(LINE_END)) line = line[side];
      if (!line?.matches?.(`:is(${LINE_END}):not(hr,table)`) || !isBlank(line)) return null;
      while (line.parentNode !== holder && line.parentNode.childNodes.length === 1) {
        line = line.parentNode;
      }
      return line;
    };
    const first = isInLine && blankAt('firstChild');
    const last = blankAt('lastChild');
    const before = last?.previousSibling;
    if (before) {
      last.remove();
      holder.append(lineEnd());
    }
    if (first && first === before) first.remove();
    else if (first?.nextSibling) first.replaceWith(lineEnd());
  }

  /** What there is of the text, with the formats, list or table that it stands in. */
  function htmlOf(selected) {
    const range = selected.cloneRange();
    const {node} = content;
    if (!node.contains(range.startContainer)) range.setStart(node, 0);
    if (!node.contains(range.endContainer)) range.setEnd(node, node.childNodes.length);
    const holder = element('div', {});
    holder.append(inert.importNode(range.cloneContents(), true));
    holder.normalize();
    // At an end of a line or format, the engine would drop a space.
    const texts = nodesOf(holder, NodeFilter.SHOW_TEXT);
    if (texts.length) {
      texts[0].data = texts[0].data.replace(/^ /, '\xa0');
      texts.at(-1).data = texts.at(-1).data.replace(/ $/, '\xa0');
    }
    markLineEnds(holder, range.startOffset > 0);
    const [first, second] = holder.childNodes;
    if (first?.matches?.('br') && !second) return holder.innerHTML;
    const container = range.commonAncestorContainer;
    let around = container instanceof Element ? container : container.parentElement;
    for (; !around.matches('div,p,li,td,th'); around = around.parentElement) {
      const copy = inert.importNode(around, false);
      copy.append(...holder.childNodes);
      holder.append(copy);
    }
    return stored(holder, portableSourceOf).innerHTML;
  }

  /** Of several lines, with the check box of the first one, which may stand before the selection. */
  function copySelection(clipboard, isLine) {
    const selection = getSelection();
    const lines = selection.getRangeAt(0).cloneRange();
    const range = lines.cloneRange();
    const hasLines = selection.toString().includes('\n');
    const box = isOfLine(nodeBeforeRange(range)) && nodeBeforeRange(range);
    // Without a line end, the last item of a list would join the one that it is moved to.
    const item = isLine && !hasLines && (selected('li') ? 'li' : box && 'div');
    if (box && (hasLines || item)) range.setStartBefore(box);
    const html = htmlOf(range);
    clipboard.setData('text/html', item ? `<${item}>${html}</${item}>${LINE_END_MARK}` : html);
    // Of check boxes, the engine makes no text.
    const signs = all(CHECKBOX).map(box => box.parentNode.insertBefore(
        new Text(box.hasAttribute('checked') ? '☑ ' : '☐ '), box));
    select(range);
    // The editor writes some spaces as no-break ones, which a terminal takes for letters.
    clipboard.setData('text/plain', selection.toString().replaceAll('\xa0', ' '));
    signs.forEach(sign => sign.remove());
    select(lines);
  }

  /** As data in the text, a photo would be read with it after each key: the app makes a file of it. */
  function takeOutPictures() {
    for (const image of all(`${PHOTO}[src^="data:"]`)) {
      const data = image.getAttribute('src');
      const [, base64] = data.split(';base64,');
      if (!base64) continue;
      const src = blobUrl(base64);
      localPictures.set(src, {id: src, source: '', data});
      image.setAttribute('src', src);
      report('image-pasted', {id: src, data: base64});
    }
    for (const image of all('img[src^="file:"]')) {
      const address = image.getAttribute('src');
      image.setAttribute('src', placeholder().getAttribute('src'));
      report('image-pasted', {id: image.getAttribute('src'), address});
    }
  }

  const channelsOf = color => color.match(/[\d.]+/g).map(Number);
  const lightnessOf = ([red, green, blue]) => 0.3 * red + 0.6 * green + 0.1 * blue;
  const isPale = ([red, green, blue, alpha = 1]) =>
      alpha < 0.5 || Math.min(red, green, blue) > 165 || lightnessOf([red, green, blue]) > 190;

  /**
   * A note is dark on light. Then one can read its words also where the clipboard has left their colour
   * or its ground behind, and where they come to others.
   */
  function makeDarkOnLight(page) {
    const coloured = '[style*="color"],[style*="background"],[color],[bgcolor]';
    const nodes = [...page.querySelectorAll(coloured)];
    const pale = nodes.filter(node => isPale(channelsOf(getComputedStyle(node).color)));
    const dark = nodes.filter(
        node => lightnessOf(channelsOf(getComputedStyle(node).backgroundColor)) < 150);
    for (const node of pale) {
      node.removeAttribute('color');
      node.style.color = '';
    }
    for (const node of dark) {
      node.removeAttribute('bgcolor');
      node.style.backgroundColor = '';
    }
  }

  function pictureOf(drawing) {
    const {width: natural} = drawing.viewBox.baseVal;
    // Else an icon would fill the note: its class had a size.
    if (natural && !drawing.matches('[width],[style*="width:"]')) drawing.setAttribute('width', natural);
    const {width, height} = drawing.getBoundingClientRect();
    const text = new XMLSerializer().serializeToString(drawing);
    const src = `data:image/svg+xml,${encodeURIComponent(text)}`;
    return width ? element('img', {src, width, height}) : '';
  }

  const unwrap = node => node.replaceWith(...node.childNodes);

  function makeLine(node, tag) {
    const line = element(tag, {style: node.style.cssText});
    line.append(...node.childNodes);
    node.replaceWith(line);
  }

  /** Office programs write what their paragraphs look like into a style sheet. */
  function applyStyleSheets(page) {
    const sheet = new CSSStyleSheet();
    const styles = [...page.querySelectorAll('style')];
    sheet.replaceSync(styles.map(style => style.textContent).join('\n'));
    for (const {selectorText, style} of [...sheet.cssRules].reverse()) {
      // ":is" forgives what no element can be, such as the ":first" of printed pages.
      for (const node of selectorText ? page.querySelectorAll(`:is(${selectorText})`) : []) {
        node.style.cssText = style.cssText + node.style.cssText;
      }
    }
  }

  /** A heading or an item that is pasted into a line becomes words of it. */
  function joinLine(page) {
    const text = page.textContent.trim();
    const lines = [...page.querySelectorAll(`${LINE_END},pre`)];
    const drawings = [...page.querySelectorAll('svg,img:not(.zv_checkbox)')];
    const isWhole = line => line.textContent.trim() === text &&
        drawings.every(drawing => line.contains(drawing));
    const isOneLine = text && lines.every(isWhole) &&
        !page.querySelector(`${PHOTO},table,video${text.includes('\n') ? ',pre' : ''}`);
    if (isOneLine && lines.length) {
      lines.forEach(unwrap);
      page.innerHTML = page.innerHTML.trim();
    }
    return isOneLine;
  }

  /** Headings and quotes become lines, too, and so does what ends with a break. */
  function partLines(page) {
    page.querySelectorAll('span').forEach(words => words.querySelector('br') && unwrap(words));
    const lines = [...page.querySelectorAll(
        ':is(div,p,blockquote,center,h1,h2,h3,h4,h5,h6):not(table *,li *)')];
    for (const line of lines.reverse()) {
      if (line.querySelector(BLOCK)) continue;
      if (!line.lastChild?.matches?.('br')) line.append(element('br', {}));
      unwrap(line);
    }
    makeLines(page);
  }

  /** Each line gets a check box, unless some have theirs, and items become lines. */
  function makeCheckList(page) {
    const hasBoxes = page.querySelector(CHECKBOX);
    if (!hasBoxes) partLines(page);
    for (const line of hasBoxes ? [] : page.querySelectorAll(':is(div,p,li):not(table *)')) {
      const first = [...line.childNodes].find(node => node.textContent.trim());
      if (first && !first.matches?.(LINE_END)) line.prepend(checkBox(false));
    }
    page.querySelectorAll('li').forEach(item => makeLine(item, 'div'));
    page.querySelectorAll('ul,ol').forEach(unwrap);
  }

  const isList = page => page.querySelector('li') && nodesOf(page, NodeFilter.SHOW_TEXT)
      .every(text => !text.data.trim() || text.parentNode.closest('li'));

  function makeItems(page) {
    if (!page.querySelector(BLOCK)) page.innerHTML = `<div>${page.innerHTML}</div>`;
    for (const line of page.querySelectorAll(BLOCK)) {
      line.querySelector(BLOCK) ? unwrap(line) : makeLine(line, 'li');
    }
    page.innerHTML = `<ul>${page.innerHTML}</ul>`;
  }

  /** The check box that it begins with. */
  function firstCheckBox(page) {
    const box = page.querySelector(`${CHECKBOX}:not(li *)`);  // items become lines of their own
    if (!box) return null;
    const before = document.createRange();
    before.setStart(page, 0);
    before.setEndBefore(box);
    return before.toString().trim() || before.cloneContents().querySelector('br') ? null : box;
  }

  /** A line that is pasted into another one joins it; in front of it, a whole one pushes it down. */
  function fitIntoLine(page) {
    const [, end] = endsOf(currentRange());
    const lineEnds = [...page.querySelectorAll('.Apple-interchange-newline')];
    // As those of other lists do, an item never joins several that are pasted in front of it.
    const isBeforeItem = isOfLine(nodeBefore(...end)) && textBeside('forward', end);
    if (isBeforeItem && !lineEnds.length && page.textContent.trim() && !joinLine(page)) {
      makeCheckList(page);
      lineEnds.push(page.appendChild(parse(LINE_END_MARK).firstChild));
    }
    const behind = document.createRange();
    if (lineEnds.length) behind.setStartAfter(lineEnds.at(-1));
    behind.setEnd(page, page.childNodes.length);
    const isEnd = !behind.toString().trim() && !behind.cloneContents().querySelector('img');
    const lineEnd = isEnd && lineEnds.pop();
    // At the end of the text, the engine would make two lines of it.
    lineEnds.forEach(node => {
      node.remove();
      exec('insertParagraph');
    });
    if (lineEnd) {
      if (selectWholeLines()) exec('delete');
      lineEnd.remove();
    }
    const range = currentRange().cloneRange();
    const box = nodeBeforeRange(range);
    const isBehindBox = isOfLine(box);
    const isBehindText = textBeside('backward', endsOf(range)[0]);
    const isBeforeText = textBeside('forward', endsOf(range)[1]);
    if (lineEnd && isBeforeText && !isBehindText && range.collapsed) {
      // The line that is pushed down keeps its check box.
      if (isBehindBox) getSelection().modify('move', 'backward', 'paragraphboundary');
      const isOfKind = () => !selected('li') === !isList(page);
      if (!isOfKind()) {
        const line = currentRange().cloneRange();
        getSelection().modify('move', 'backward', 'character');
        const isBelowText = !selected('table') && !isBehindTable(...endsOf(currentRange())[0]);
        // They go on with the list, or the text, above.
        if (isBelowText && isOfKind()) return exec('insertParagraph');
        select(line);
        if (selected('li')) makeItems(page);
      }
    } else if (isBehindBox || isBehindText || isBeforeText) {
      const isJoined = joinLine(page);
      const texts = nodesOf(page, NodeFilter.SHOW_TEXT);
      if (isJoined && texts.length) {
        // At an end of the line, a plain space would not show.
        texts[0].data = texts[0].data.replace(/^[ \xa0]/, isBehindText ? ' ' : '\xa0');
        texts.at(-1).data = texts.at(-1).data.replace(/[ \xa0]$/, isBeforeText ? ' ' : '\xa0');
      }
      if (!isJoined && rangeFromCheckBox()) makeCheckList(page);
      const pastedBox = firstCheckBox(page);
      const isExchanged = pastedBox && range.collapsed && !isBehindText && !isBeforeText;
      if (!isExchanged && (isBehindBox || isBehindText)) pastedBox?.remove();
      // Behind a bold one, the engine would go on in front of it.
      const isBold = isJoined && isBehindBox && !box.parentNode.matches(BLOCK);
      if (isBold && !isExchanged) page.prepend(box.cloneNode());
      if (isBold || isExchanged) {
        range.setStartBefore(box);
        select(range);
      }
      if (isJoined) return;
    }
    if (!lineEnd) return;
    if (isBeforeText) return page.append(lineEnd);
    const hasOwnEnd = !range.collapsed || rangeFromCheckBox() || selected('li');
    if (!hasOwnEnd) page.append(parse(NEW_LINE).firstChild);
  }

  /** Those of chats and mails show by their style alone, which the engine drops. */
  function showSpaces(page) {
    const texts = nodesOf(page, NodeFilter.SHOW_TEXT);
    const boxes = new Set();
    for (const text of texts) {
      const box = text.parentElement.closest('pre,[style*="white-space"]');
      if (!/^(pre|break)-/.test(box?.style.whiteSpace) || box.matches('pre')) continue;
      boxes.add(box);
      const isBetweenParts = text.parentElement.matches('ul,ol,table,thead,tbody,tfoot,tr');
      if (isBetweenParts && !text.data.trim()) continue;
      const data = text === texts.at(-1) ? text.data.replace(/\n$/, '') : text.data;
      const lines = data.replace(/^ | (?= )/gm, '\xa0').split('\n');
      text.replaceWith(...lines.flatMap((line, i) => i ? [element('br', {}), line] : [line]));
    }
    // Around many lines, such a style would keep the engine busy for minutes.
    boxes.forEach(box => (box.style.whiteSpace = ''));
  }

  function lookOf(node) {
    if (node.matches('img')) return '';
    if (node.matches('pre,pre *')) return `${LOOK}|margin|padding|display|width`;
    if (node.matches('table,td,th,blockquote')) return `${LOOK}|margin|padding|border`;
    if (node.matches('p,h1,h2,h3,h4,h5,h6')) return `${LOOK}|margin-(top|bottom)`;
    const isInLine = !node.matches(`${BLOCK},center`) && !node.querySelector(BLOCK);
    return isInLine ? `${LOOK}|(margin|padding)-(left|right)` : LOOK;
  }

  /** Of a page, the look of the letters stays, and not where it had them. */
  function removeLayout(page) {
    for (const node of page.querySelectorAll('[style]')) {
      const look = new RegExp(`^(${lookOf(node)})`);
      const {style} = node;
      for (const name of [...style]) {
        if (!look.test(name)) style.removeProperty(name);
        else if (style.getPropertyPriority(name)) style.setProperty(name, style.getPropertyValue(name));
      }
    }
  }

  /**
   * Without what belongs to a page and not to its text. The text gets it only then: the engine
   * undoes no changes but its own.
   */
  function tidied(html) {
    const page = document.adoptNode(parse(html));
    const each = (selector, change) => page.querySelectorAll(selector).forEach(change);
    nodesOf(page, NodeFilter.SHOW_COMMENT).forEach(comment => comment.remove());
    applyStyleSheets(page);
    drawCheckBoxes(page);
    // To the parts of a line, browsers write the ground of the page. Marks have a colour.
    each(':scope > :is(span,a,b,strong,i,em,u)', ({style}) => {
      const channels = style.backgroundColor.startsWith('rgb(') && channelsOf(style.backgroundColor);
      if (channels && Math.max(...channels) - Math.min(...channels) < 64) style.backgroundColor = '';
    });
    each(PARTS_OF_PAGES, node => node.remove());
    each(BOXES_OF_PAGES, node => makeLine(node, 'div'));
    layIntoLines(page);
    each('button', unwrap);
    // Some pages draw their smileys out of one big picture. What is wide is a photo.
    each('img', image =>
        SMILEYS.test(image.alt) && image.width < 100 && image.replaceWith(image.alt));
    showSpaces(page);
    // Around the lines of a shared document.
    each('b', node => node.style.fontWeight === 'normal' && unwrap(node));
    if (page.querySelector(LINE_END)) makeLines(page);
    // Unlike the source, its addresses may be those of the page.
    each('[srcset]', image => image.removeAttribute('srcset'));
    // Behind the words of a line, a break shows nothing.
    each(`:scope :is(${BLOCK}) > br:last-child`, node => {
      const {previousSibling: before, nextSibling: after} = node;
      if (before && !after && !before.matches?.(LINE_END)) node.remove();
    });
    if (page.querySelector(':scope > li')) page.innerHTML = `<ul>${page.innerHTML}</ul>`;
    // For a moment it stands where it will be, since its colours and sizes depend on that.
    ensureSelection();
    fitIntoLine(page);
    const {startContainer} = currentRange();
    (startContainer instanceof Element ? startContainer : startContainer.parentElement).append(page);
    // Their sizes first: after a change, the engine would lay the page out for the next one.
    const pictures = new Map([...page.querySelectorAll('svg')].map(svg => [svg, pictureOf(svg)]));
    pictures.forEach((picture, svg) => svg.replaceWith(picture));
    makeDarkOnLight(page);
    page.remove();
    removeEmpty(page);
    removeLayout(page);
    // The engine would take bare spans out, too, but needs milliseconds for each.
    each('[style=""]', node => node.removeAttribute('style'));
    each('span', node => node.attributes.length || unwrap(node));
    // Below a table or box that ends the text, nobody could write: the caret would be in it.
    const isBox = node => node.matches('table,pre,blockquote') ||
        (node.matches('div[style]') && node.querySelector(`${BLOCK},center,dl`));
    let end = page.lastElementChild;
    while (end && !isBox(end)) end = end.lastElementChild;
    return page.innerHTML + (end && !end.firstChild?.matches?.(CHECKBOX) ? NEW_LINE : '');
  }

  /** Each with the box, as the engine would make them of a text. */
  const paragraphs = (text, box) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').split('\n')
      .map(line => `<div>${line ? box + line : '<br>'}</div>`).join('')
      .replace(/<div><br><\/div>$/, LINE_END_MARK)
      .replaceAll('\t', '<span style="white-space:pre">\t</span>');

  /** The engine would be busy for a minute with a text that no note can hold. */
  function isTooLong(pasted) {
    const kept = getSelection().isCollapsed ? content.reported : '';
    return new Blob([kept, pasted]).size > longest;
  }

  /** A browser adds an address to the picture that it copies, and some programs a name. */
  function isOnePicture(html) {
    const pasted = parse(html);
    return !pasted.textContent.trim() && pasted.querySelectorAll('img').length === 1;
  }

  /** Whether it is a check box that begins its line. */
  const isOfLine = node => node?.matches?.(CHECKBOX) &&
      (!nodeBefore(node, 0) || nodeBefore(node, 0).matches?.(LINE_END));

  /** From the check box that begins a line to the place in it where the selection was begun. */
  function rangeFromCheckBox() {
    const line = document.createRange();
    line.setStart(getSelection().anchorNode, getSelection().anchorOffset);
    const box = all(CHECKBOX).findLast(each => line.comparePoint(each, 0) < 0);
    if (!isOfLine(box)) return null;
    line.setStartBefore(box);
    return line.cloneContents().querySelector(LINE_END) ? null : line;
  }

  /** It is no letter of its line: there, the caret and what is selected stand behind it. */
  function passCheckBox(isReplaced = false) {
    const range = currentRange();
    // While the mouse selects, the engine would lose the place where that began.
    if (!range || content.node.matches(':active')) return;
    const {anchorNode, anchorOffset, focusNode, focusOffset} = getSelection();
    const behind = (node, offset) => {
      let next = node.childNodes[offset];
      while (next?.firstChild) next = next.firstChild;  // of a bold line
      return isOfLine(next) && [next.parentNode, [...next.parentNode.childNodes].indexOf(next) + 1];
    };
    const anchor = behind(anchorNode, anchorOffset);
    const focus = behind(focusNode, focusOffset);
    if (!anchor && !focus) return;
    // Lines are selected with theirs, but what is drawn up to new words leaves its own.
    const isDrawnUp = isReplaced && behind(...endsOf(range)[1]);
    if (!isDrawnUp && range.cloneContents().querySelector(LINE_END)) return;
    getSelection().setBaseAndExtent(
        ...anchor || [anchorNode, anchorOffset], ...focus || [focusNode, focusOffset]);
  }

  /** Unless a rule, a table or another cell follows: the engine would delete that, too. */
  function selectLineEnd() {
    const line = currentRange().cloneRange();
    getSelection().modify('extend', 'forward', 'character');
    const {endContainer: node, endOffset} = currentRange();
    const cellOf = place => (place.closest ? place : place.parentElement).closest('td,th');
    const isText = !node.childNodes[endOffset]?.matches?.('hr,table') &&
        cellOf(node) === cellOf(line.endContainer);
    if (!isText) select(line);
  }

  /**
   * They take their own check boxes along, and leave that of the next one. Words that are deleted
   * with the line end take it: else it would stand between others.
   */
  function selectWholeLines(isDeleted = true) {
    const range = currentRange()?.cloneRange();
    if (!range || !getSelection().toString().includes('\n')) return false;
    const [start, end] = endsOf(range);
    if (textBeside('backward', end)) return false;
    if (textBeside('backward', start)) {
      if (isDeleted) passCheckBox(true);
      return false;
    }
    if (isOfLine(nodeBefore(...start))) range.setStartBefore(nodeBefore(...start));
    const box = nodeBefore(...end);
    const isAllText = range.toString() === content.node.textContent && box === all(CHECKBOX).at(-1);
    if (!isAllText && isOfLine(box)) range.setEndBefore(box);
    select(range);
    return true;
  }

  /** Letters or pictures, if any, between a place, such as the caret, and an end of its paragraph. */
  function textBeside(direction, place) {
    const selection = getSelection();
    const {anchorNode, anchorOffset, focusNode, focusOffset} = selection;
    const [node, offset] = place || [focusNode, focusOffset];
    const letters = node.data && (direction === 'forward' ? node.data.slice(offset).split('\n')[0]
                                                          : node.data.slice(0, offset).split('\n').pop());
    // After each move of the selection, an undo would take a step of its own.
    if (letters?.trim()) return letters.trim();
    selection.collapse(node, offset);
    selection.modify('extend', direction, 'paragraphboundary');
    const text = selection.toString().trim() ||
        all('img:not(.zv_checkbox),video').find(picture => selection.containsNode(picture));
    selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    return text;
  }

  /** Return would go on in the look of a pasted line, which nothing in the toolbar takes away. */
  function leavePastedLook() {
    if (!selected(PASTED_LOOK) || textBeside('forward')) return false;
    const isBehindText = textBeside('backward');
    // An item goes on as those around it.
    if (isBehindText && selected('li')?.closest(PASTED_LOOK)) return false;
    if (!isBehindText) exec('insertParagraph');
    exec('insertHTML', selected('li') ? '<ul><li><br></li></ul>' : NEW_LINE);
    return true;
  }

  /** The engine would part it, and an empty line that begins a part is lost with the next load. */
  function breakCode() {
    const code = selected('pre');
    if (!code) return false;
    const below = currentRange().cloneRange();
    below.collapse();
    below.setEnd(code, code.childNodes.length);
    if (!below.toString()) return false;
    exec('insertLineBreak');
    beginStep();
    return true;
  }

  /** Return goes on with another box, and ends the list where the box has no text yet. */
  function continueCheckList() {
    const line = rangeFromCheckBox();
    if (!line) return false;
    beginStep();
    if (!textBeside('backward') && !textBeside('forward')) {
      select(line);
      exec('delete');
      if (selected('li') && !leavePastedLook()) exec('insertParagraph');
      // From an inner list, it leads to the outer one.
      const isInList = selected('li')?.parentNode.querySelector(`:scope > li > ${CHECKBOX}`);
      if (isInList) exec('insertHTML', checkBox(false).outerHTML);
    } else {
      // In front of an item, which may be done, it makes room for another one.
      const isInFront = !textBeside('backward');
      const insertBox = () => exec('insertHTML', checkBox(false).outerHTML);
      if (isInFront) {
        line.collapse(true);
        select(line);
        insertBox();  // first: from the beginning of a paragraph, the engine may go above its item
      }
      if (isInFront || !leavePastedLook()) insertLine();
      if (!isInFront) insertBox();
    }
    beginStep();
    return true;
  }

  /** It never leaves the text, where the next keys would go nowhere. */
  function pressTab(event) {
    event.preventDefault();
    if (selected('li')) return exec(event.shiftKey ? 'outdent' : 'indent');
    // Who selects several lines means to move them, not to replace them.
    const hasLines = getSelection().toString().includes('\n');
    if (!event.shiftKey && !hasLines) exec('insertText', '\t');
  }

  /** From behind the line's check box, it leads to the line above. */
  function pressLeft({shiftKey}) {
    const {focusNode, focusOffset} = getSelection();
    if (isOfLine(nodeBefore(focusNode, focusOffset))) {
      getSelection().modify(shiftKey ? 'extend' : 'move', 'backward', 'character');
    }
  }

  /** With the check box of an item without text goes its dot, which nobody saw. */
  function pressBackspace() {
    const {focusNode, focusOffset, isCollapsed} = getSelection();
    const isBehindBox = isCollapsed && isOfLine(nodeBefore(focusNode, focusOffset));
    if (isBehindBox && selected('li') && !textBeside('forward')) exec('delete');
  }

  /** At the end of a line, it draws the next one up, whose check box goes by the same rules. */
  function pressDelete({ctrlKey, shiftKey}) {
    if (ctrlKey || shiftKey || !getSelection().isCollapsed || textBeside('forward')) return;
    selectLineEnd();
  }

  /** From an empty line, the engine would go to the beginning of the text. */
  function pressHome(event) {
    if (event.ctrlKey || textBeside('backward')) return;
    event.preventDefault();
    getSelection().modify(event.shiftKey ? 'extend' : 'move', 'backward', 'paragraphboundary');
  }

  /** Behind the space at which a line wraps, what is typed would join the next word. */
  function pressEnd(event) {
    if (event.ctrlKey) return;
    event.preventDefault();
    const selection = getSelection();
    // From an empty line of code, the engine would go to the next one.
    if (selected('pre') && selection.focusNode.data?.[selection.focusOffset] === '\n') return;
    const alter = event.shiftKey ? 'extend' : 'move';
    selection.modify(alter, 'forward', 'lineboundary');
    const isBehindSpace = selection.focusNode.data?.[selection.focusOffset - 1] === ' ';
    if (isBehindSpace && textBeside('forward')) selection.modify(alter, 'backward', 'character');
  }

  const isBlank = node => !node.textContent && !node.querySelector('img,input,hr,li,table,video');

  // --- Fields ---

  class Field {
    constructor(id) {
      this.node = document.getElementById(id);
      this.multiline = false;
      this.reported = '';
      this.node.addEventListener('input', () => this.changed());
      this.node.addEventListener('focus', () => report('focus-in', {id}));
      this.node.addEventListener('blur', () => report('focus-out', {id}));
      this.node.addEventListener('keydown', event => {
        if (event.key === 'Enter' && !this.multiline) event.preventDefault();
      });
      report('new-field', {id});
    }

    /** Takes note of the content; false when it is what it was. */
    refresh() {
      const before = this.reported;
      this.reported = this.node.innerHTML;
      this.node.classList.toggle('blank', isBlank(this.node) && this.node.childNodes.length < 2);
      return this.reported !== before;
    }
    changed() {
      if (this.refresh()) report('input', {id: this.node.id});
    }

    getHTML(asStored) {
      const node = asStored ? stored(this.node) : this.node;
      return isBlank(node) ? '' : node.innerHTML;
    }
    getBody() {
      return [this.getHTML(true), this.isEmpty(), editor.getImageSrcs(), editor.isAddingPictures()];
    }
    setHTML(html) {
      this.node.replaceChildren(...shown(html).childNodes);
      savedRange = null;
      this.refresh();
    }
    /** Unless something has been written since the HTML was `known`. */
    followHTML(known, html) {
      if (this.getHTML(true) !== known || editor.isAddingPictures()) return null;
      editor.backupRange();
      const highest = document.elementFromPoint(innerWidth / 2, 0);
      const top = highest?.getBoundingClientRect().top;
      follow(this.node, shown(html));
      if (highest?.isConnected) scrollBy(0, highest.getBoundingClientRect().top - top);
      this.refresh();
      return this.getBody();
    }
    setPlainText(text) {
      this.node.innerText = text;
      this.refresh();
    }
    strippedHTML() { return this.node.innerText; }
    isEmpty() { return isBlank(stored(this.node)); }
    setPlaceholderText(text) { this.node.dataset.placeholder = text; }
    setPlaceholderColor(color) { this.node.style.setProperty('--placeholder-color', color); }
    focus() {
      ensureSelection();
      this.node.focus({preventScroll: true});
    }
    blur() {
      this.node.blur();
      endSelection();
    }
    enableEditing() { this.setEditable(true); }
    disableEditing() { this.setEditable(false); }
    setEditable(isEditable) {
      if (this.node.isContentEditable === isEditable) return;
      // Made to be copied, say. A caret stays: behind a line that wraps, it would go to the next one.
      if (!getSelection().isCollapsed) endSelection();
      this.node.contentEditable = isEditable;
    }
    isMultiline() { return this.multiline; }
    setMultiline(multiline) { this.multiline = multiline; }
    isRightToLeftTextEnabled() { return this.node.dir === 'rtl'; }
    enableRightToLeftText(enabled) { this.node.dir = enabled ? 'rtl' : 'ltr'; }
  }

  const title = new Field('zvtitleField');
  const content = new Field('zvrichTextField');

  // --- What the app calls ---

  const commands = {
    undo: 'undo',
    redo: 'redo',
    insertHTML: 'insertHTML',
    unlink: 'unlink',
    setTextColor: 'foreColor',
    setBackgroundColor: 'hiliteColor',
    setJustifyLeft: 'justifyLeft',
    setJustifyCenter: 'justifyCenter',
    setJustifyRight: 'justifyRight',
    setJustifyFull: 'justifyFull',
    setBold: 'bold',
    setItalic: 'italic',
    setUnderline: 'underline',
    setStrikeThrough: 'strikeThrough',
    setSubscript: 'subscript',
    setSuperscript: 'superscript',
    setUnorderedList: 'insertUnorderedList',
    setOrderedList: 'insertOrderedList',
    setHorizontalRule: 'insertHorizontalRule',
    setIndent: 'indent',
    setOutdent: 'outdent',
    removeFormating: 'removeFormat',
  };

  const editor = {
    ...Object.fromEntries(
        Object.entries(commands).map(([name, command]) => [name, value => {
          endAct();
          exec(command, value);
        }])),
    setBlockquote: () => toggleBlock('blockquote'),
    setHeading: toggleBlock,

    getField: id => [title, content].find(field => field.node.id === id),
    setTitleFieldHidden(hidden) { title.node.hidden = hidden; },

    backupRange() { savedRange = currentRange()?.cloneRange() || savedRange; },
    restoreRange() { if (savedRange) select(savedRange); },
    getSelectedText: () => getSelection().toString(),

    insertLink(url, text) {
      const link = element('a', {href: url});
      link.text = text || url;
      exec('insertHTML', link.outerHTML);
    },
    updateLink(url, text) {
      const link = selected('a');
      if (link) Object.assign(link, {href: url, text});
      content.changed();
    },
    quickLink() {
      const text = editor.getSelectedText().trim();
      if (text) exec('createLink', /^https?:\/\//i.test(text) ? text : `http://${text}`);
    },

    replaceCheckBox(checked, unchecked) {
      checkBoxes.checked = parse(checked).firstChild;
      checkBoxes.unchecked = parse(unchecked).firstChild;
      editor.replaceInputElement();
    },
    replaceInputElement() {
      drawCheckBoxes(content.node);
      content.refresh();
    },
    /**
     * At the beginning of each selected line, from the lowest on, up to as many as are quick. Where
     * all have such a one, it goes.
     */
    insertCheckbox(checked) {
      endAct();
      ensureSelection();
      leavePicture();
      const selection = getSelection();
      const range = currentRange().cloneRange();
      selection.collapseToEnd();
      // Where it ends at the beginning of a line, that one is not in it.
      if (!range.collapsed) selection.modify('move', 'backward', 'character');
      // Each by its first node, which stays where the engine parts or joins what it stands in.
      const firsts = new Set();
      let below = null;
      for (let count = 0; count < MANY_LINES; ++count) {
        selection.modify('move', 'backward', 'paragraphboundary');
        const line = currentRange().cloneRange();
        // From a video that begins the text, for one, nothing leads up.
        if (below?.compareBoundaryPoints(Range.START_TO_START, line) <= 0) break;
        below = line;
        const [node, offset] = endsOf(line)[0];
        let first = node.childNodes[offset] || node;
        while (first.matches?.(`:is(${BLOCK}):not(hr,table)`) && first.firstChild) first = first.firstChild;
        const isOther = first === node ? node.data?.slice(0, offset).trim() : first.matches?.(BLOCK);
        if (!isOther) firsts.add(first);  // a later line of code, or a table
        selection.modify('move', 'backward', 'character');
        if (range.comparePoint(selection.focusNode, selection.focusOffset) < 0) break;
      }
      const box = checkBox(checked === 'true');
      const isTicked = image => image.hasAttribute('checked');
      const bare = [...firsts].filter(first => !isOfLine(first));
      const others = [...firsts].filter(first => !isOfLine(first) || isTicked(first) !== isTicked(box));
      // What is done stays so while other lines get their box.
      const changed = [isTicked(box) ? [] : bare, others].find(each => each.length);
      // The engine would take away what alone holds the whole text, and the selection with it.
      const holders = all('div:only-child');
      holders.forEach(holder => holder.toggleAttribute('data-holder'));
      for (const first of changed || firsts) {
        const line = document.createRange();
        const isExchanged = isOfLine(first);
        isExchanged ? line.selectNode(first) : line.setStart(first, 0);
        select(line);
        // Else an undo would take this for a tick, and what was written before it along.
        box.toggleAttribute('data-turned', isExchanged && first.hasAttribute('data-turned'));
        if (!changed) exec('delete');
        else (isExchanged ? run : exec)('insertHTML', box.outerHTML);
      }
      holders.forEach(holder => holder.toggleAttribute('data-holder'));
      content.changed();
      select(range);
    },

    addPictureFile(id, path, base64) {
      const url = blobUrl(base64);
      pictureFiles.set(path, url);
      const data = base64 && `data:image/jpeg;base64,${base64}`;
      localPictures.set(url, {id, source: path, data});
    },
    setStandIn(base64) { standIn = base64; },
    setLongest(bytes) { longest = bytes; },
    insertImagePlaceholder: id => insert(placeholder(id)),
    insertLocalImage: path => insert(element('img', {src: pictureFiles.get(path)})),
    /** Also where an undo has taken it out of the text, so that a redo brings it back. */
    replaceLocalImage(oldId, path) {
      const src = pictureFiles.get(path);
      const before = [...localPictures].filter(([, record]) => record.id === oldId);
      if (!before.length) return editor.insertLocalImage(path);  // the page is a new one
      for (const image of imagesWithId(oldId)) image.src = src;
      before.forEach(([url]) => localPictures.set(url, localPictures.get(src)));
      content.changed();
    },
    isAddingPictures: () => all('img').some(image => recordOf(image)?.source === ''),
    /** Only the record changes: nothing flickers, and an undo cannot bring the path back. */
    replaceLocalImageWithRemoteImage(id, url) {
      for (const record of localPictures.values()) {
        if (record.id === id) record.source = url;
      }
      report('image-replaced', {id});
    },
    insertImage: (src, alt) => insert(element('img', {src, alt})),
    updateImage(src, alt) {
      Object.assign(selected('img') || {}, {src, alt});
      content.changed();
    },
    markImageUploadFailed(id, title) {
      imagesWithId(id).forEach(image => Object.assign(image, {className: 'failed', title}));
    },
    unmarkImageUploadFailed(id) {
      imagesWithId(id).forEach(image => ['class', 'title'].map(image.removeAttribute, image));
    },
    removeImage(id) {
      const [url, record] =
          [...localPictures].find(([, each]) => each.id === id && !each.source) || [];
      // There is no file of it, but the text still has its bytes.
      if (record?.data) return void (record.source = record.data);
      removeMedia(id, imagesWithId(id));
      localPictures.delete(url);
    },
    removeImageByID: id => editor.removeImage(id),
    /** Those that did not load get another try. */
    refreshImages() {
      for (const image of all('img[src]')) {
        if (image.complete && !image.naturalWidth) image.src = image.getAttribute('src');
      }
    },
    /** A web address must not hold the separator: what follows it would pass for a local path. */
    getImageSrcs: () => all(PHOTO)
        .map(sourceOf).filter(source => source && !source.startsWith('data:'))
        .map(source => /^http/i.test(source) ? source.replaceAll('|', '%7C') : source).join('||'),

    insertVideo: (src, poster, title) => insert(element('video', {src, poster, title, controls: ''})),
    removeVideo: id => removeMedia(id, all('video').filter(video => video.src === id)),
    pauseAllVideos: () => all('video').forEach(video => video.pause()),
  };

  // --- What the user does ---

  content.node.addEventListener('click', event => {
    const target = event.target;
    const link = target.closest('a');
    if (event.detail > 1 && currentRange() && !target.matches('img')) {
      selectClickedWord(event);
      leaveOutLineEnd();
      if (event.detail > 2) {
        leaveOutPictures(event);
        clickedLine = getSelection().toString();
      }
    }
    if (link) event.preventDefault();
    if (target.matches(CHECKBOX)) {
      ticks.redo = [];
      tick(target, 'undo');
      endSelection();
    } else if (target.matches('img')) {
      report('image-tap', {id: recordOf(target)?.id || '', url: sourceOf(target), meta: target.alt});
    } else if (target.matches('video')) {
      report('video-tap', {id: target.src, url: target.src});
    } else if (link) {
      report('link-tap', {url: link.href, title: link.text});
    }
  });
  // Below the text, the second click would select its last word, and the next letter replace it.
  content.node.addEventListener('mousedown', event => {
    if (event.detail < 2) return;
    const text = document.createRange();
    text.selectNodeContents(content.node);
    if (event.clientY > text.getBoundingClientRect().bottom) event.preventDefault();
  });
  for (const type of ['beforeinput', 'paste', 'pointerdown']) {
    content.node.addEventListener(type, () => report('text-used'));
  }
  content.node.addEventListener('input', ({inputType}) => {
    if (!inputType.startsWith('history')) ticks = {undo: [], redo: []};
    isEmptied = inputType.startsWith('delete') && isBlank(content.node);
    // Else the next letter would replace the line end that has just come back.
    const selection = getSelection();
    if (inputType === 'historyUndo' && !selection.toString().trim()) selection.collapseToStart();
  });
  for (const type of ['beforeinput', 'compositionstart', 'paste']) {
    content.node.addEventListener(type, ({inputType = 'insert', isComposing}) => {
      const isNewLine = /Paragraph|LineBreak/.test(inputType);
      if (inputType.startsWith('insert')) beginAnew();
      if (texts) beginAct();
      if (inputType.startsWith('insert') && !isNewLine) passCheckBox(true);
      if (isNewLine) setTimeout(beginStep);
    });
  }
  content.node.addEventListener('beforeinput', event => {
    const {inputType, isComposing, data} = event;
    const command = {historyUndo: 'undo', historyRedo: 'redo'}[inputType];
    if (command) {
      event.preventDefault();
      turn(command);
    } else if (inputType.startsWith('delete') && !isComposing && !getSelection().isCollapsed) {
      event.preventDefault();
      selectWholeLines();
      exec('delete');
    } else if (inputType === 'insertText' && leavePicture()) {
      event.preventDefault();
      exec('insertText', data);
    }
  });
  content.node.addEventListener('compositionstart', () => {
    // The engine would leave each proposal behind.
    if (getSelection().toString() === '\n') exec('delete');
    leavePicture();
  });
  content.node.addEventListener('compositionstart', () =>
      content.node.addEventListener('beforeinput', selectNothingAfterUndo, true));
  content.node.addEventListener('keydown', event => {
    endAct();
    if (event.isComposing) return;
    passCheckBox();  // the selection's own event may be late
    const isReturn = event.key === 'Enter' && !event.shiftKey;
    if (isReturn && !getSelection().isCollapsed) {
      selectWholeLines();
      exec('delete');
    }
    if (isReturn && (breakCode() || continueCheckList() || leavePastedLook() ||
        (selected('li')?.querySelector('div,p') && insertLine()))) {
      event.preventDefault();
    }
    // Where the engine has no step of its own, it says nothing more of these keys.
    const command = event.ctrlKey &&
        {z: event.shiftKey ? 'redo' : 'undo', y: 'redo'}[event.key.toLowerCase()];
    if (command && ticks[command].length) {
      event.preventDefault();
      turn(command);
    }
    if (event.key === 'Tab') pressTab(event);
    if (event.key === 'ArrowLeft') pressLeft(event);
    if (event.key === 'Backspace') pressBackspace();
    if (event.key === 'Delete') pressDelete(event);
    if (event.key === 'Home') pressHome(event);
    if (event.key === 'End') pressEnd(event);
  });
  // The app takes them from the clipboard: the engine would hold the page up to pack each anew.
  content.node.addEventListener('paste', event => {
    const text = event.clipboardData.getData('text/plain')
        .replaceAll('\r\n', '\n').replace(/^ | (?= |$)/gm, '\xa0');  // else the engine drops spaces
    const html = event.clipboardData.getData('text/html');
    const isRefused = isTooLong(text);
    if (!isRefused && !html && text && selected('pre')) return;  // the engine keeps code together
    event.preventDefault();
    if (isRefused) return report('paste-refused');
    const files = [...event.clipboardData.items].filter(item => item.kind === 'file');
    const pictures = files.filter(file => file.type.startsWith('image/'));
    if (!pictures.length || (html && !isOnePicture(html))) {
      const isLong = text.split('\n').length > MANY_LINES;
      const box = text.includes('\n') && rangeFromCheckBox() ? checkBox(false).outerHTML : '';
      if (html || isLong || box || text.includes('\t')) {
        const pasted = tidied(html || paragraphs(text, box));
        const insertion = isLong ? `<div>${pasted}</div>` : pasted;
        // Some pages copy out of a part that they hide: then there is only the text.
        if (pasted.trim() && keepsOrder(() => exec('insertHTML', insertion))) return;
      }
      if (!text) return;
      // In bold words, the engine's own paste would lead to the beginning of the line.
      leavePicture() || beginStep();
      exec('insertText', text);
      return beginStep();
    }
    const count = all(PHOTO).length;
    const images = pictures.map(() => placeholder());
    insert(...images);
    images.forEach((image, index) => report('image-pasted', {
      id: image.getAttribute('src'),
      file: files.indexOf(pictures[index]),
      count: count + index + 1,
    }));
  });
  content.node.addEventListener('input', takeOutPictures);
  content.node.addEventListener('input', () => requestAnimationFrame(showCaret));
  for (const type of ['copy', 'cut']) {
    document.addEventListener(type, event => {
      if (getSelection().isCollapsed) return;
      event.preventDefault();
      const isCut = type === 'cut';
      // The clipboard cannot hold a picture that has no bytes yet.
      const isUnfinished = image => recordOf(image) && !portableSourceOf(image);
      if (isCut && [...content.node.querySelectorAll('img')].some(isUnfinished)) return;
      const {anchorNode, anchorOffset, focusNode, focusOffset} = getSelection();
      const isLine = isLineClicked();
      if (isLine) selectLineEnd();
      selectWholeLines(isCut);
      copySelection(event.clipboardData, isLine);
      if (isCut) return exec('delete');
      getSelection().setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
    });
  }
  // A tap on a text puts the caret there, and editing begins at the caret. One on a picture leaves it
  // where it was. The menu of the right button is for what is selected.
  content.node.addEventListener('pointerdown', ({target, button}) => {
    const hasCaret = target.isContentEditable && currentRange();
    if (!target.matches(hasCaret ? 'img:not(.zv_checkbox)' : 'img,video')) return;
    if (button && getSelection().containsNode(target)) return;
    const range = document.createRange();
    range.setStartAfter(target);
    select(range);
  });
  // A picture pushes the caret down only once it has its size, which the view around the page hears
  // of with the next frame.
  content.node.addEventListener('load', event => {
    const record = recordOf(event.target);
    if (!record) return;
    if (record.source) event.target.removeAttribute('class');  // no placeholder any more
    requestAnimationFrame(() => requestAnimationFrame(() => {
      showCaret();
      report('input');
    }));
  }, true);
  // Once for all changes of an act: with many lines, there are thousands.
  let selectionTimer = 0;
  document.addEventListener('selectionchange', () => {
    if (!isLineClicked()) clickedLine = '';
    clearTimeout(selectionTimer);
    selectionTimer = setTimeout(() => {
      if (!currentRange()) return;
      passCheckBox();
      editor.backupRange();
      reportStyles();
    });
  });
  document.addEventListener('fullscreenchange', () =>
      report(`video-fullscreen-${document.fullscreenElement ? 'started' : 'ended'}`));
  addEventListener('error', ({message, lineno}) => report('log-error', {msg: message, line: lineno}));

  report('dom-loaded');
  return editor;
})();

window.$ = node => ({height: () => Math.ceil(node.getBoundingClientRect().height)});
