#pragma once

#include "windows/editor/EditorSpec.h"

// Editors that need no code of their own.
extern const EditorSpec TE_MapRelaysFrm;
extern const EditorSpec TE_TimersFrm;
