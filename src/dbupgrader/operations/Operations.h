#pragma once

class TMyDatabase;
class UpdateContext;
struct TableSchema;
struct UpdateGroup;

inline constexpr int kCardDataType = 11;

// One group of KDBUD.TXT at work, on a database whose tables have today's structure.
struct GroupWork {
  UpdateContext& context;
  TMyDatabase& database;
  const UpdateGroup& group;
  bool isEncrypted = true;  // the PINs were scrambled before this run

  const TableSchema& table() const;  // throws when the group names none of the schema
};

// Applies the group. One that fails is an error line and leaves nothing behind.
void ProcessUpdate(const GroupWork& work);
