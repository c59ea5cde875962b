#pragma once

#include <QStringList>

/// The browser behind web views: Qt WebEngine, never shown by itself.
namespace web {

/// Before the application object is made: tells the engine about the client's own schemes, so that
/// pages can go to them and the web view is asked. Pages get no rights from them.
void prepare(const QStringList& ownSchemes);
/// After it: web views show real pages from now on. The engine starts with the first of them.
void install();

}  // namespace web
