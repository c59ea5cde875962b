#pragma once

#include <QMap>
#include <QString>

#include "platform/foundation/text/Url.h"

/// Query strings, escapes and the links that lead to photos. Any thread.

/// "a=1&b=2" with "=" and "&". Pieces that are not exactly a key and a value are left out.
QMap<QString, QString> stingToDictionaryWithInnerGlue(const QString& text, const QString& innerGlue,
                                                      const QString& outterGlue);
/// The same with keys in lower case and values decoded. In compatible mode a plus is a space.
QMap<QString, QString> stingToDictionaryWithInnerGlueUTF8Decode(const QString& text,
                                                                const QString& innerGlue,
                                                                const QString& outterGlue,
                                                                bool isCompatibleMode);

/// For one part of a query; ampersand, equals sign and plus pass unchanged.
QString urlEncode(const QString& text);
/// Escapes what may not stand in a link and leaves the rest alone. Invalid when that does not help.
platform::Url URLWithUTF8String(const QString& text);
/// Neither an address nor anything else that a program could open.
bool isPlainText(const QString& text);
/// A small page that shows plain text.
QString htmlStringFromText(const QString& text);

bool isAssetURL(const platform::Url& url);
/// Both null for other links.
QString assetExtension(const platform::Url& url);
QString assetIdString(const platform::Url& url);
