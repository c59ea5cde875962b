#pragma once

#include "platform/desk/MessageComposer.h"

/// Opens the phone's mail or text-message form over a page, and closes it when the user is done.
/// Where the phone cannot send, a toast says so and the result is false. Main thread.

/// Called when the form has gone.
using MessageCompletion = std::function<void(desk::MessageComposer::Result result)>;

bool supportSendEmail();
/// Null data attaches nothing.
bool sendEmailWithSubject(ui::ViewController& page, const QString& subject,
                          const QStringList& recipients, const QString& htmlBody,
                          const QByteArray& attachmentData = {}, const QString& attachmentName = {},
                          MessageCompletion completion = {});
bool sendSMSWithMessage(ui::ViewController& page, const QString& message,
                        MessageCompletion completion = {});
