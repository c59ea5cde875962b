#pragma once

#include "sdk/cloud/protocol/item.pb.h"
#include "service/account/Account.h"

namespace service {

/// How folders and files stand in answers.

void fill(const Entry& folder, zelvar::DirItem& item);
void fill(const Account& account, const Entry& file, zelvar::FileItem& item);

/// The marks of what has left a folder.
void fillGone(const Page::Gone& gone, const Entry& folder, zelvar::DirItem& item);
void fillGone(const Page::Gone& gone, const Entry& folder, zelvar::FileItem& item);

}  // namespace service
