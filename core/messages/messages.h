// The message catalogue: every text that the libraries and the console program show to users.
#pragma once

#include "core/messages/certificate.h"
#include "core/messages/connection.h"
#include "core/messages/download.h"
#include "core/messages/engine.h"
#include "core/messages/general.h"
#include "core/messages/key.h"
#include "core/messages/password.h"
#include "core/messages/product.h"
#include "core/messages/profile.h"
#include "core/messages/request.h"
#include "core/messages/result.h"
