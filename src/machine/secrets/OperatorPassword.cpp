/*
 * Hashes passwords with libsodium's Argon2id and checks them. The resulting string carries its own
 * salt and cost, so a check needs nothing else, and hashes made with other limits stay usable.
 */
#include "machine/secrets/OperatorPassword.h"

#include <sodium.h>

#include <new>

QString HashOperatorPassword(const QString& password) {
  const QByteArray text = password.toUtf8();
  char hash[crypto_pwhash_STRBYTES];
  // sodium_init() may be called repeatedly; it gives 1 when it was done before, so only a negative
  // number is a failure.
  if (sodium_init() < 0 || crypto_pwhash_str_alg(hash, text.data(), text.size(), crypto_pwhash_OPSLIMIT_INTERACTIVE,
                                                 crypto_pwhash_MEMLIMIT_INTERACTIVE, crypto_pwhash_ALG_ARGON2ID13) != 0)
    throw std::bad_alloc();
  return QString::fromLatin1(hash);
}

bool IsOperatorPassword(const QString& password, const QString& stored) {
  const QByteArray text = password.toUtf8(), hash = stored.toLatin1();
  return sodium_init() >= 0 && crypto_pwhash_str_verify(hash.constData(), text.data(), text.size()) == 0;
}
