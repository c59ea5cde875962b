// What the page tells the app: "callback-" URLs over the message channel.
'use strict';

/** The app splits at "~" and "=" before it decodes. */
const encode = value => new URLSearchParams({v: value}).toString().slice(2);

const reportItems = (name, items) =>
    zelvarHandlers.editor.postMessage(`callback-${name}:${items.join('~')}`);

const report = (name, values = {}) =>
    reportItems(name, Object.entries(values).map(([key, value]) => `${key}=${encode(value)}`));

module.exports = {encode, report, reportItems};
