#pragma once

/// The steps of a start, in the order in which AppDelegate takes them. On the main thread.
namespace shell {

/// The log, the theme and the hooks around every page: before the first page is made.
void initPages();
/// Counts the start, installs crash reports and analytics, and runs the features' own steps.
void commonInit();
/// Starts the long connection and gives the cloud SDK its context.
void initQel();
/// Registers with the chat app, before the login page asks for it.
void initGXApi();
void reportLaunch();

}  // namespace shell
