/*
 * Declares the steps that bring older contents up to date, each group under the version that ends
 * the need for it. The limits are exclusive: 2.54 gets makeUpForUploads, 2.55 doesn't.
 */
#pragma once

class TMyDatabase;
class UpdateContext;

// What a database needs that is older than these versions.

inline constexpr double kFirstWithoutBlankImages = 1.047;
void FlushBlankUserImages(UpdateContext& context, TMyDatabase& database);

inline constexpr double kFirstWithUnseen = 2.55;
void makeUpForUploads(UpdateContext& context, TMyDatabase& database);

inline constexpr double kFirstWithMarkOfLostCommands = 2.56;
void lookForTimedCommands(UpdateContext& context, TMyDatabase& database);

// Holds for both functions below.
inline constexpr double kFirstWithCardPins = 2.5;
void CopyPinCodesToCards(UpdateContext& context, TMyDatabase& database);
void LoadInputHelpDocs(UpdateContext& context, TMyDatabase& database);
