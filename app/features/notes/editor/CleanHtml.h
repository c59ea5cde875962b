#pragma once

#include <QStringList>

/// Untrusted HTML without anything that runs, navigates or names a file. Text, links, lists, check
/// boxes, colours and pictures from the web stay as they were written; of other elements only the
/// content stays. `localPictures` are the paths that a picture may name. Any thread.
QString cleanHtml(const QString& html, const QStringList& localPictures = {});
