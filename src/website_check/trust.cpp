/*
 * Judges a website's certificates with OpenSSL at a given time, and names the reason when they are
 * refused. judge_chain reads them from DER, lets the library build and check a chain up to the
 * trusted makers, and then looks for a signed statement that the certificate was withdrawn. The
 * time is set on the makers, but the rules about the host only on the single judgement. The
 * library's objects are held by owning pointers, so each early return frees them.
 */
#include "website_check/trust.h"

#include <algorithm>
#include <memory>
#include <openssl/ocsp.h>
#include <openssl/x509_vfy.h>
#include <openssl/x509v3.h>

namespace website_check {

namespace {

// Makes a deleter without state from one of the library's free functions.
template <auto free>
struct Free {
  void operator()(auto* held) const { free(held); }
};
// Frees the certificates along with the list, so a list must own a reference to each one in it.
void free_list(STACK_OF(X509) * list) { sk_X509_pop_free(list, X509_free); }

using CertificatePointer = std::unique_ptr<X509, Free<X509_free>>;
using CertificateList = std::unique_ptr<STACK_OF(X509), Free<free_list>>;
using Judgement = std::unique_ptr<X509_STORE_CTX, Free<X509_STORE_CTX_free>>;

const unsigned char* begin_of(const std::string& bytes) {
  return reinterpret_cast<const unsigned char*>(bytes.data());
}

// d2i_X509 moves the pointer it is given, so it gets a copy. Bytes that are no certificate give a
// null pointer.
CertificatePointer read(const std::string& der) {
  const unsigned char* at = begin_of(der);
  return CertificatePointer(d2i_X509(nullptr, &at, static_cast<long>(der.size())));
}

/// Browsers want the name among the alternative names, keys of 2048 bits (or as good) and no SHA-1.
void be_strict(X509_VERIFY_PARAM* rules, const std::string& host) {
  constexpr int kAsBrowsers = 2;
  X509_VERIFY_PARAM_set_auth_level(rules, kAsBrowsers);
  X509_VERIFY_PARAM_set_purpose(rules, X509_PURPOSE_SSL_SERVER);
  X509_VERIFY_PARAM_set_hostflags(rules,
                                  X509_CHECK_FLAG_NEVER_CHECK_SUBJECT | X509_CHECK_FLAG_NO_PARTIAL_WILDCARDS);
  // An address is compared with the certificate's IP entries and not with its names, so no host
  // name is set for it.
  if (IpAddress::parse(host)) {
    X509_VERIFY_PARAM_set1_ip_asc(rules, host.c_str());
    return;
  }
  X509_VERIFY_PARAM_set1_host(rules, host.data(), host.size());
  // In a certificate's "*.example.org" the library lets the "*" stand for no name with "_", and browsers do.
  const std::size_t dot = std::min(host.find('.'), host.size());
  // Only a "_" in the first label matters, as a "*" stands for that label alone.
  // "my_shop.example.org" adds "-.example.org" as a second name, and a match with either is
  // enough.
  if (host.find('_') < dot) {
    const std::string other = "-" + host.substr(dot);  // which only a "*" can stand for
    X509_VERIFY_PARAM_add1_host(rules, other.data(), other.size());
  }
}

/// Whether the statement is about this certificate, whatever digest it names it by.
bool is_about(const OCSP_CERTID* named, X509* certificate, X509* maker) {
  // An OCSP identifier holds digests of the maker's name and key, and the serial number. Building
  // our own with the statement's digest makes the two comparable, be it SHA-1 or SHA-256.
  ASN1_OBJECT* digest = nullptr;
  OCSP_id_get0_info(nullptr, &digest, nullptr, nullptr, const_cast<OCSP_CERTID*>(named));
  const EVP_MD* known = EVP_get_digestbyobj(digest);
  if (known == nullptr) return false;
  const std::unique_ptr<OCSP_CERTID, Free<OCSP_CERTID_free>> own(OCSP_cert_to_id(known, certificate, maker));
  return own != nullptr && OCSP_id_cmp(own.get(), named) == 0;
}

/// Whether the maker says so, and signed it. How old that is doesn't matter: what was withdrawn stays so.
bool is_withdrawn(const std::string& maker_says, STACK_OF(X509) * chain, X509_STORE* makers) {
  // The identifier is made from the certificate and its maker, so the chain must hold both.
  if (maker_says.empty() || sk_X509_num(chain) < 2) return false;
  const unsigned char* at = begin_of(maker_says);
  const std::unique_ptr<OCSP_RESPONSE, Free<OCSP_RESPONSE_free>> response(
      d2i_OCSP_RESPONSE(nullptr, &at, static_cast<long>(maker_says.size())));
  if (response == nullptr) return false;
  const std::unique_ptr<OCSP_BASICRESP, Free<OCSP_BASICRESP_free>> said(
      OCSP_response_get1_basic(response.get()));
  // A statement whose signature can't be verified counts as none, and the answer is then the same
  // as without one.
  if (said == nullptr || OCSP_basic_verify(said.get(), chain, makers, 0) != 1) return false;
  for (int i = 0; i < OCSP_resp_count(said.get()); ++i) {
    OCSP_SINGLERESP* statement = OCSP_resp_get0(said.get(), i);
    const int status = OCSP_single_get0_status(statement, nullptr, nullptr, nullptr, nullptr);
    if (status == V_OCSP_CERTSTATUS_REVOKED &&
        is_about(OCSP_SINGLERESP_get0_id(statement), sk_X509_value(chain, 0), sk_X509_value(chain, 1))) {
      return true;
    }
  }
  return false;
}

// X509_cmp_time gives 0 for a date it can't read, so such a certificate is not good at any time.
bool is_good_at(X509* certificate, std::chrono::sys_seconds now) {
  std::time_t time = now.time_since_epoch().count();
  return X509_cmp_time(X509_get0_notBefore(certificate), &time) < 0 &&
         X509_cmp_time(X509_get0_notAfter(certificate), &time) > 0;
}

// The library reports the same date errors for any certificate of the chain. If the website's own
// is within its dates, a maker's is the expired one, and Dates would mislead.
Refused reason_of(int error, bool is_good_now) {
  switch (error) {
    case X509_V_ERR_CERT_HAS_EXPIRED:
    case X509_V_ERR_CERT_NOT_YET_VALID:
      return is_good_now ? Refused::Other : Refused::Dates;  // otherwise those of a maker's
    case X509_V_ERR_CERT_REVOKED: return Refused::Withdrawn;
    case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT:
    case X509_V_ERR_UNABLE_TO_GET_ISSUER_CERT_LOCALLY:
    case X509_V_ERR_UNABLE_TO_VERIFY_LEAF_SIGNATURE:
    case X509_V_ERR_DEPTH_ZERO_SELF_SIGNED_CERT:
    case X509_V_ERR_SELF_SIGNED_CERT_IN_CHAIN: return Refused::UnknownMaker;
    case X509_V_ERR_HOSTNAME_MISMATCH:
    case X509_V_ERR_IP_ADDRESS_MISMATCH: return Refused::WrongName;
    default: return Refused::Other;
  }
}

}  // namespace

TrustedMakers read_trusted_makers() {
  TrustedMakers makers(X509_STORE_new(), X509_STORE_free);
  // An empty store would make every website look as if its maker were unknown, so a failure to
  // load gives no store at all.
  return makers != nullptr && X509_STORE_set_default_paths(makers.get()) == 1 ? makers : nullptr;
}

std::optional<Refused> judge_chain(const TrustedMakers& makers, const Chain& chain, const std::string& host,
                                   std::chrono::sys_seconds now) {
  const CertificatePointer own = read(chain.own);
  const CertificateList helpers(sk_X509_new_null());
  const Judgement judgement(X509_STORE_CTX_new());
  if (own == nullptr || helpers == nullptr || makers == nullptr || judgement == nullptr)
    return Refused::Other;
  // Must come before X509_STORE_CTX_init, which takes the time over from the makers. is_withdrawn
  // uses the makers too and so judges the statement's signer at the same time. As this changes a
  // shared object, judgements with different times must not run on it at once.
  X509_VERIFY_PARAM_set_time(X509_STORE_get0_param(makers.get()), now.time_since_epoch().count());
  for (const std::string& der : chain.others) {
    CertificatePointer helper = read(der);
    // The list owns the certificate only after a successful push, so the pointer lets go no
    // sooner. A helper that can't be read is skipped; if the chain needed it, the verification
    // fails.
    if (helper != nullptr && sk_X509_push(helpers.get(), helper.get()) > 0) helper.release();
  }
  if (X509_STORE_CTX_init(judgement.get(), makers.get(), own.get(), helpers.get()) != 1)
    return Refused::Other;
  // Set on this judgement and not on the makers: the signer of an OCSP statement is checked
  // against the makers too, and its certificate doesn't bear the website's name.
  be_strict(X509_STORE_CTX_get0_param(judgement.get()), host);
  if (X509_verify_cert(judgement.get()) != 1)
    return reason_of(X509_STORE_CTX_get_error(judgement.get()), is_good_at(own.get(), now));
  // The chain as verified, with the website's certificate first and its maker second, as
  // is_withdrawn expects. It comes with references of its own, which the list frees.
  const CertificateList whole(X509_STORE_CTX_get1_chain(judgement.get()));
  if (is_withdrawn(chain.maker_says, whole.get(), makers.get())) return Refused::Withdrawn;
  return std::nullopt;
}

}  // namespace website_check
