#pragma once

// The back office reads JSON too, so the parser stands in the platform.

#include "platform/rtl/JSON.h"
