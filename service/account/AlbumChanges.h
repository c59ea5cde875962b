#pragma once

#include <string>
#include <vector>

#include "service/account/Account.h"

namespace service {

/// Changes of shared albums that more than one command makes, for a user who is a member.

/// Gives the link that opens the client at the invitation.
std::string inviteToAlbum(Account& account, const std::string& dirkey);
Entry makeAlbumFolder(Account& account, const Album& album, const Entry& parent,
                      const std::string& name);
/// The name of the root is the album's.
void renameInAlbum(Account& account, const AlbumEntry& found, const std::string& name);
/// Each file goes into the recycle bin of whoever has put it there.
void deleteInAlbum(Account& account, const Album& album, const std::vector<Entry>& entries);
/// All that it holds goes the same way.
void dissolveAlbum(Account& account, const Album& album);

}  // namespace service
